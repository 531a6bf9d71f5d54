import { createHash, randomUUID } from 'node:crypto'
import { homedir } from 'node:os'

import { newConnectionDefaults } from '#contract/connectors/access.ts'
import type { PluginInstallation, PluginSummary } from '#contract/plugins/installation.ts'
import { type ConnectorManifest, referencedSecrets, replaceReferences } from '#contract/plugins/manifest.ts'
import type { ImportPreview, ImportSource, PluginMethods } from '#contract/plugins/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params, ResultInput } from '#contract/rpc/tables.ts'
import { SafeSecretSchema } from '#contract/providers/values.ts'
import { shellWord } from '#platform/base/shellWord.ts'
import { analyzeCommand, DANGERS } from '#platform/commandLine/analyze.ts'
import { stableStringify } from '#platform/mcp/toolCall.ts'
import type { Installation } from '#store/connectors/installationsRepo.ts'

import type { Brain } from '../../brain.ts'
import { services as connectorsOf } from '../connectors/index.ts'
import { usesPackageRunner } from '../connectors/launching.ts'
import { readServers } from './readServers.ts'
import { importRefusal } from './refusal.ts'
import { type KeyedManifest, takeKeys } from './takeKeys.ts'

const PREVIEW_MS = 30 * 60_000
const MOST_PREVIEWS = 16

type Import = Params<typeof PluginMethods, 'plugins.import'>
type Imported = ResultInput<typeof PluginMethods, 'plugins.import'>

interface Preview extends KeyedManifest {
  readonly shown: ImportPreview
  /** It was imported, as this installation. */
  installationId?: string
}

/** What the person imports: first looked at, then installed as it was seen. */
export class Plugins {
  readonly #brain: Brain
  readonly #previews = new Map<string, Preview>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  async preview(source: ImportSource): Promise<ImportPreview> {
    if (source.kind !== 'json') throw importRefusal('connector_import_layout_unsupported')
    const previewId = randomUUID()
    const { manifest: read, hasVersion, hasIgnored } = readServers(source.text)
    const { store } = this.#brain
    const keyed = takeKeys(read, previewId, { hasSaved: (name) => store.userSecrets.get(name)?.hasValue === true, moveCommandKeyTo: source.moveCommandKeyTo })
    const { manifest, held, requiredKeys, plainFields, savedKeys } = keyed
    const commandWarnings = await warningsOf(manifest)
    const shown: ImportPreview = {
      previewId, manifest, digest: createHash('sha256').update(stableStringify([manifest, [...held]])).digest('hex'),
      ...(hasVersion && { declaredVersion: manifest.version }), ...(hasIgnored && { ignoredMcpMetadata: true as const }),
      ...(requiredKeys.length > 0 && { requiredKeys }), ...(plainFields.length > 0 && { plainFields }), ...(savedKeys.length > 0 && { savedKeys }),
      ...(commandWarnings.length > 0 && { commandWarnings }), expiresAt: new Date(Date.now() + PREVIEW_MS).toISOString(),
    }
    this.#sweep()
    this.#previews.set(previewId, { ...keyed, shown })
    return shown
  }

  cancel(id: string): void {
    this.#previews.delete(id)
  }

  async import({ previewId, expectedDigest, enable, config, plainFields = [], useSavedKeys, networkDomains }: Import): Promise<Imported> {
    this.#sweep()
    const preview = this.#previews.get(previewId)
    if (!preview) throw importRefusal('connector_import_expired')
    if (preview.installationId !== undefined) throw new RpcError(RpcErrorCodes.pluginImportCommitted, 'plugin_import_committed')
    if (preview.shown.digest !== expectedDigest) throw new RpcError(RpcErrorCodes.connectorStale, 'connector_stale')
    const { held, requiredKeys, savedKeys } = preview
    const { store } = this.#brain
    if (savedKeys.length > 0 && !useSavedKeys) throw importRefusal('connector_paste_savedKeysConsent')
    if (savedKeys.some(({ names }) => names.some((name) => !store.userSecrets.get(name)?.hasValue))) throw importRefusal('connector_paste_savedKeysChanged')
    const typed = requiredKeys.map(({ name }): [string, string] => [name, SafeSecretSchema.safeParse(config[name]).data ?? ''])
    if (typed.some(([, value]) => value === '')) throw importRefusal('connector_paste_keyRequired')

    // Taken before anything is waited for, so that a second call can't import the same.
    preview.installationId = previewId
    const connectors = connectorsOf(this.#brain)
    try {
      const plain = new Map([...held].filter(([name]) => plainFields.includes(name)))
      for (const [name, value] of [...held, ...typed]) if (!plain.has(name)) await connectors.keys.set(name, value)
      this.#install(previewId, withPlain(preview.shown.manifest, plain), { enable, networkDomains })
    } catch (error) {
      delete preview.installationId
      connectors.keys.removeOf(previewId)
      throw error
    }
    const installed = store.connectors.of(previewId)
    this.#told(previewId, 'imported')
    if (enable) for (const { id, revision } of installed) await connectors.setEnabled({ id, expectedRevision: revision }, true)
    return { installation: this.shown(this.get(previewId)), connectors: store.connectors.of(previewId).map((connector) => connectors.shown(connector)) }
  }

  get(id: string): Installation {
    const installation = this.#brain.store.installations.get(id)
    if (!installation) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_installation')
    return installation
  }

  shown({ id, revision, status, package: { manifest } }: Installation): PluginInstallation {
    return { id, revision, status, version: manifest.version }
  }

  summary({ id, revision, sourceKind, access, package: { manifest, originTool, skillCount } }: Installation): PluginSummary {
    const { store } = this.#brain
    const connectors = store.connectors.of(id)
    return {
      installationId: id, pluginId: manifest.id, revision, sourceKind, access, name: manifest.name, description: manifest.description,
      enabled: connectors.some(({ settings }) => settings.enabled), application: false, applicationPlatforms: [], ...(originTool && { originTool }),
      toolCount: store.connectorTools.count(id), connectorCount: connectors.length, skillCount, skillUpdateCount: 0,
    }
  }

  /** Switches all of its connections on or off. */
  async setEnabled({ installationId, expectedRevision, enabled }: Params<typeof PluginMethods, 'plugins.setEnabled'>): Promise<PluginInstallation> {
    this.#checked(installationId, expectedRevision)
    const connectors = connectorsOf(this.#brain)
    for (const { id, revision } of this.#brain.store.connectors.of(installationId)) await connectors.setEnabled({ id, expectedRevision: revision }, enabled)
    this.#brain.store.installations.change(installationId, {})
    this.#told(installationId, enabled ? 'enabled' : 'disabled')
    return this.shown(this.get(installationId))
  }

  /** Ends its servers, then forgets it with its keys and files. */
  uninstall({ installationId, expectedRevision }: Params<typeof PluginMethods, 'plugins.uninstall'>): string {
    this.#checked(installationId, expectedRevision)
    const { store } = this.#brain
    const connectors = connectorsOf(this.#brain)
    store.installations.change(installationId, { status: 'removing' })
    return connectors.operations.begin({ installationId, connectorId: null, kind: 'uninstall' }, async (progress) => {
      progress('stopping')
      const removed = store.connectors.of(installationId)
      await Promise.all(removed.map(({ id }) => connectors.stop(id)))
      progress('removing')
      await connectors.removeFiles(installationId)
      store.database.transaction(() => {
        for (const { id } of removed) store.connectorTools.replace(id, [])
        for (const { id } of removed) connectors.signIns.forget(id)
        connectors.keys.removeOf(installationId)
        store.installations.remove(installationId)
      })
      this.#brain.emit('plugins.changed', { installationId, revision: expectedRevision + 2, reason: 'removed' })
    })
  }

  #install(id: string, manifest: ConnectorManifest, { enable, networkDomains }: Pick<Import, 'enable' | 'networkDomains'>): void {
    const { store } = this.#brain
    const { accessMode, confirmationMode } = newConnectionDefaults
    store.database.transaction(() => {
      store.installations.create({ id, sourceKind: 'json', package: { manifest }, access: { mode: accessMode, bots: [], groups: [] } })
      for (const server of manifest.servers) {
        const name = manifest.servers.length === 1 ? manifest.name.en : server.id
        store.connectors.create({
          id: randomUUID(), name: name.slice(0, 512), kind: server.transport === 'stdio' ? 'mcp_stdio' : 'mcp_remote', serverId: server.id, appId: null, installationId: id,
          settings: { enabled: enable, confirmationMode, networkDomains: networkDomains[server.id] ?? [], blockedSites: [] },
        })
      }
    })
  }

  #checked(id: string, expectedRevision: number): void {
    if (this.get(id).revision !== expectedRevision) throw new RpcError(RpcErrorCodes.connectorStale, 'connector_stale')
  }

  #told(installationId: string, reason: 'imported' | 'enabled' | 'disabled'): void {
    this.#brain.emit('plugins.changed', { installationId, revision: this.get(installationId).revision, reason })
  }

  #sweep(): void {
    for (const [id, { shown }] of this.#previews) if (Date.parse(shown.expiresAt) <= Date.now()) this.#previews.delete(id)
    for (const id of [...this.#previews.keys()].slice(0, Math.max(0, this.#previews.size - MOST_PREVIEWS))) this.#previews.delete(id)
  }
}

/** Puts the values back that the person says are no secrets. */
function withPlain({ servers, ...about }: ConnectorManifest, plain: ReadonlyMap<string, string>): ConnectorManifest {
  const replaced = (values: Readonly<Record<string, string>>) =>
    Object.fromEntries(Object.entries(values).map(([name, value]) => [name, referencedSecrets(value).some((key) => plain.has(key)) ? replaceReferences(value, (key) => plain.get(key) ?? '') : value]))
  return {
    ...about,
    servers: servers.map((server) => {
      const auth = { ...server.auth, secretNames: server.auth.secretNames.filter((name) => !plain.has(name)) }
      return server.transport === 'stdio' ? { ...server, auth, env: replaced(server.env) } : { ...server, auth, headers: replaced(server.headers) }
    }),
  }
}

/** What should make the person look twice at what would be started. */
async function warningsOf({ servers }: ConnectorManifest): Promise<('dangerous' | 'unverified')[]> {
  const local = servers.filter((server) => server.transport === 'stdio')
  const read = await Promise.all(local.map(({ command, args }) => analyzeCommand([command, ...args].map(shellWord).join(' '), { cwd: homedir(), home: homedir() })))
  const isDangerous = read.some(({ warnings }) => warnings.some((warning) => DANGERS.has(warning)))
  return [...(isDangerous ? ['dangerous' as const] : []), ...(local.some(usesPackageRunner) ? ['unverified' as const] : [])]
}
