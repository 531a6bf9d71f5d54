import { createHash, randomUUID } from 'node:crypto'
import { homedir } from 'node:os'

import type { DiscoverySourceId } from '#contract/discovery/source.ts'
import { ClaudePluginBundleSchema, type PluginBundle } from '#contract/plugins/bundle.ts'
import type { ImportConfig } from '#contract/plugins/configField.ts'
import type { ConnectorManifest } from '#contract/plugins/manifest.ts'
import type { ImportPreview, ImportSource } from '#contract/plugins/methods.ts'
import { shellWord } from '#platform/base/shellWord.ts'
import { analyzeCommand, DANGERS } from '#platform/commandLine/analyze.ts'
import { stableStringify } from '#platform/mcp/toolCall.ts'

import type { Brain } from '../../brain.ts'
import { usesPackageRunner } from '../connectors/launching.ts'
import { packageServers, templateOf } from './packageServers.ts'
import { type ReadServers, readServers } from './readServers.ts'
import { importRefusal } from './refusal.ts'
import { type KeyedManifest, takeKeys } from './takeKeys.ts'

const LIFE_MS = 30 * 60_000
const MOST = 16

/** A package as the owner has read it. */
interface ReadPackage {
  readonly bundle: PluginBundle
  readonly selectionId: string
  readonly sourceDigest: string
  readonly sourcePath: string | undefined
}

export interface Preview extends KeyedManifest {
  readonly shown: ImportPreview
  readonly source: ReadPackage | undefined
  readonly moveCommandKeyTo: string | undefined
  readonly config: ImportConfig
  /** The other tool on this computer that has it, too. */
  readonly originTool: DiscoverySourceId | undefined
  isImported: boolean
}

interface Details {
  readonly source?: ReadPackage
  readonly config?: ImportConfig
  readonly moveCommandKeyTo: string | undefined
  readonly originTool: DiscoverySourceId | undefined
  readonly plugin?: ImportPreview['plugin']
}

/** What people look at before they import it, with all that the import will need. */
export class Previews {
  readonly #brain: Brain
  readonly #known = new Map<string, Preview>()
  /** Of selections that were found in other tools. */
  readonly origins = new Map<string, DiscoverySourceId>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  get(id: string): Preview {
    this.#sweep()
    const preview = this.#known.get(id)
    if (!preview) throw importRefusal('connector_import_expired')
    return preview
  }

  async make(source: ImportSource, from?: DiscoverySourceId): Promise<ImportPreview> {
    if (source.kind === 'configured') {
      const { source: held, moveCommandKeyTo, originTool } = this.get(source.previewId)
      if (!held) throw importRefusal('connector_import_layout_unsupported')
      return this.#packagePreview(source.previewId, held, source.config, { moveCommandKeyTo, originTool })
    }
    const id = randomUUID()
    const { moveCommandKeyTo } = source
    if (source.kind === 'json') return this.#add(id, readServers(source.text), { moveCommandKeyTo, originTool: from })
    const { selectionId } = source
    const originTool = this.origins.get(selectionId)
    const { text, sourceKind, sourceDigest, sourcePath } = await this.#brain.host.connectors.read({ selectionId, installationId: id })
    if (sourceKind === 'json') return this.#add(id, readServers(text), { moveCommandKeyTo, originTool })
    return this.#packagePreview(id, { bundle: ClaudePluginBundleSchema.parse(JSON.parse(text)), selectionId, sourceDigest, sourcePath }, {}, { moveCommandKeyTo, originTool })
  }

  cancel(id: string): void {
    const preview = this.#known.get(id)
    this.#known.delete(id)
    if (preview?.source) this.release(preview.source.selectionId)
  }

  release(selectionId: string): void {
    this.origins.delete(selectionId)
    this.#brain.host.connectors.release({ selectionId }).catch(() => {})
  }

  #packagePreview(id: string, source: ReadPackage, config: ImportConfig, details: Pick<Details, 'moveCommandKeyTo' | 'originTool'>): Promise<ImportPreview> {
    const { components, config: fields, skills, applicationCard } = source.bundle
    return this.#add(id, packageServers(this.#brain, templateOf(source.bundle), id, config), {
      ...details, source, config,
      plugin: { components, config: fields, skillCount: skills.length, ...(applicationCard && { application: applicationCard }) },
    })
  }

  async #add(id: string, { manifest: read, hasVersion, hasIgnored }: ReadServers, { source, config = {}, moveCommandKeyTo, originTool, plugin }: Details): Promise<ImportPreview> {
    const { userSecrets } = this.#brain.store
    const keyed = takeKeys(read, id, { hasSaved: (name) => userSecrets.get(name)?.hasValue === true, moveCommandKeyTo })
    const { manifest, held, requiredKeys, plainFields, savedKeys } = keyed
    const commandWarnings = await warningsOf(manifest)
    const shown: ImportPreview = {
      previewId: id, manifest, digest: createHash('sha256').update(stableStringify([manifest, [...held], source?.sourceDigest])).digest('hex'),
      ...(hasVersion && { declaredVersion: manifest.version }), ...(hasIgnored && { ignoredMcpMetadata: true as const }),
      ...(requiredKeys.length > 0 && { requiredKeys }), ...(plainFields.length > 0 && { plainFields }), ...(savedKeys.length > 0 && { savedKeys }),
      ...(commandWarnings.length > 0 && { commandWarnings }), ...(plugin && { plugin }), ...(originTool && { fromBringOver: true }), expiresAt: new Date(Date.now() + LIFE_MS).toISOString(),
    }
    this.#sweep()
    this.#known.set(id, { ...keyed, shown, source, config, moveCommandKeyTo, originTool, isImported: false })
    return shown
  }

  #sweep(): void {
    const expired = [...this.#known].filter(([, { shown }]) => Date.parse(shown.expiresAt) <= Date.now()).map(([id]) => id)
    for (const id of [...expired, ...[...this.#known.keys()].slice(0, Math.max(0, this.#known.size - MOST))]) this.cancel(id)
  }
}

/** What should make the person look twice at what would be started. */
async function warningsOf({ servers }: ConnectorManifest): Promise<('dangerous' | 'unverified')[]> {
  const local = servers.filter((server) => server.transport === 'stdio')
  const read = await Promise.all(local.map(({ command, args }) => analyzeCommand([command, ...args].map(shellWord).join(' '), { cwd: homedir(), home: homedir() })))
  const isDangerous = read.some(({ warnings }) => warnings.some((warning) => DANGERS.has(warning)))
  return [...(isDangerous ? ['dangerous' as const] : []), ...(local.some(usesPackageRunner) ? ['unverified' as const] : [])]
}
