import { createHash } from 'node:crypto'
import { homedir } from 'node:os'

import * as z from 'zod'

import type { BringOverReason, BringOverResult, DiscoveredItem, DiscoveryResult } from '#contract/discovery/item.ts'
import type { DiscoverySourceId } from '#contract/discovery/source.ts'
import type { ImportPreview } from '#contract/plugins/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { cutText } from '#contract/common/text.ts'
import { StoredRecord } from '#store/settings/records.ts'

import type { Brain } from '../../brain.ts'
import { services as pluginsOf } from '../plugins/index.ts'
import { readServers } from '../plugins/readServers.ts'
import { takeKeys } from '../plugins/takeKeys.ts'
import { type FoundPlugin, type FoundServer, readSources } from './readSources.ts'

const RecordSchema = z.strictObject({
  consent: z.boolean(),
  /** What was brought over before, by its key. */
  imported: z.array(z.string()),
})

interface Item {
  readonly shown: DiscoveredItem
  readonly source: DiscoverySourceId
  readonly found: FoundServer | FoundPlugin
}

const MOST_ITEMS = 500
/** None of a scan that is only looked at. */
const NOBODY = '00000000-0000-4000-8000-000000000000'

/** What the person is connected to in other tools on this computer, and can have here, too. Nothing is read without their consent. */
export class Discovery {
  readonly #brain: Brain
  readonly #record: StoredRecord<typeof RecordSchema>
  #items = new Map<string, Item>()
  readonly #batches = new Map<string, { isStopped: boolean; done: Promise<unknown> }>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#record = new StoredRecord(brain.store, 'discovery:consent', RecordSchema)
  }

  allow(consent: boolean): boolean {
    this.#record.set({ ...this.#stored, consent })
    this.#items.clear()
    return consent
  }

  async scan(): Promise<DiscoveryResult> {
    const { consent, imported } = this.#stored
    if (!consent) return { scannedAt: null, consent, sources: [] }
    const sources = await readSources(homedir())
    const taken = new Set(this.#brain.store.connectors.list({ limit: 1000 }).map(({ name }) => name.toLowerCase()))
    const items = sources.flatMap(({ id, servers, plugins }) => [...servers, ...plugins].slice(0, MOST_ITEMS).flatMap((found): Item[] => {
      const key = keyOf(id, found)
      const conflict = imported.includes(key) ? 'imported' : taken.has(found.name.toLowerCase()) ? 'same_name' : 'none'
      const shown = 'path' in found ? describePlugin(key, found, conflict) : describe(key, found, conflict, this.#hasSaved)
      return shown ? [{ shown, source: id, found }] : []
    }))
    this.#items = new Map(items.map((item) => [item.shown.key, item]))
    return {
      scannedAt: new Date().toISOString(), consent,
      sources: sources.map(({ id, name, isInstalled }) => ({ id, name, installed: isInstalled, items: items.filter(({ source }) => source === id).map(({ shown }) => shown) })),
    }
  }

  /** Copies connections, one after the other; they arrive switched off, and nobody may use them yet. */
  async bringOver(keys: readonly string[], batchId: string = keys.join()): Promise<BringOverResult[]> {
    const batch = { isStopped: false, done: Promise.resolve<unknown>(undefined) }
    this.#batches.set(batchId, batch)
    const results: BringOverResult[] = []
    try {
      for (const key of keys) {
        const work = batch.isStopped ? Promise.resolve<BringOverResult>({ key, outcome: 'skipped' }) : this.#bring(key)
        batch.done = work
        results.push(await work)
      }
      return results
    } finally {
      this.#batches.delete(batchId)
    }
  }

  async stop(batchId: string): Promise<void> {
    const batch = this.#batches.get(batchId)
    if (!batch) return
    batch.isStopped = true
    await batch.done
  }

  /** For a connection that needs keys first. */
  async previewSetup(key: string): Promise<ImportPreview> {
    const item = await this.#unchanged(key)
    if (typeof item === 'string' || 'path' in item.found) throw new RpcError(RpcErrorCodes.pluginImportInvalid, 'connector_bringOverSourceChanged')
    return pluginsOf(this.#brain).preview({ kind: 'json', text: textOf(item.found, item.found.name) }, item.source)
  }

  /** Makes a package that was found a selection, which is previewed and imported like one that the person picked. */
  async adopt(key: string): Promise<{ selectionId: string }> {
    const item = await this.#unchanged(key)
    if (typeof item === 'string' || !('path' in item.found)) throw new RpcError(RpcErrorCodes.pluginImportInvalid, 'connector_bringOverSourceChanged')
    const selection = await this.#brain.host.connectors.adopt({ path: item.found.path, temporary: false })
    pluginsOf(this.#brain).previews.origins.set(selection.selectionId, item.source)
    return selection
  }

  readonly #hasSaved = (name: string): boolean => this.#brain.store.userSecrets.get(name)?.hasValue === true

  get #stored(): z.infer<typeof RecordSchema> {
    return this.#record.get() ?? { consent: false, imported: [] }
  }

  async #bring(key: string): Promise<BringOverResult> {
    const item = await this.#unchanged(key)
    if (typeof item === 'string') return { key, outcome: 'failed', reason: item }
    const { shown, found, source } = item
    if (shown.conflict === 'imported') return { key, outcome: 'skipped', reason: 'name_exists' }
    if ('path' in found) return { key, outcome: 'failed', reason: 'needs_setup' }
    const name = shown.conflict === 'same_name' ? `${found.name} 2` : found.name
    const plugins = pluginsOf(this.#brain)
    try {
      const { previewId, digest, requiredKeys, savedKeys } = await plugins.preview({ kind: 'json', text: textOf(found, name) }, source)
      if (requiredKeys || savedKeys) {
        plugins.previews.cancel(previewId)
        return { key, outcome: 'failed', reason: 'needs_setup' }
      }
      const { installation } = await plugins.import({
        previewId, expectedDigest: digest, enable: false, skillTargets: { bots: [], groups: [] }, config: {}, networkDomains: {},
      })
      const stored = this.#stored
      this.#record.set({ ...stored, imported: [...stored.imported, key] })
      return { key, outcome: 'imported', name: cutText(name, 200), installationId: installation.id }
    } catch (error) {
      return { key, outcome: 'failed', reason: error instanceof RpcError && error.code === RpcErrorCodes.pluginImportInvalid ? 'invalid' : 'failed' }
    }
  }

  /** The item as it was scanned, or why it can't be had any more. */
  async #unchanged(key: string): Promise<Item | BringOverReason> {
    if (!this.#stored.consent) return 'no_consent'
    const item = this.#items.get(key)
    if (!item) return 'unknown_item'
    const sources = await readSources(homedir())
    const isSame = sources.some(({ id, servers, plugins }) => [...servers, ...plugins].some((found) => keyOf(id, found) === key))
    return isSame ? item : 'changed'
  }
}

/** The same server with the same settings has the same key in each scan. */
const keyOf = (source: DiscoverySourceId, found: FoundServer | FoundPlugin): string => {
  const facts = 'path' in found ? [found.path, found.name] : [found.file, found.name, found.server]
  return `${source}:${'path' in found ? 'plugin' : 'mcp'}:${createHash('sha256').update(JSON.stringify(facts)).digest('hex').slice(0, 24)}`
}

const describePlugin = (key: string, { name, contains }: FoundPlugin, conflict: DiscoveredItem['conflict']): DiscoveredItem =>
  ({ key, kind: 'plugin', name: cutText(name, 200) || 'Plugin', description: '', secrets: [], conflict, contains, needsSetup: true })

const textOf = ({ server }: FoundServer, name: string): string => JSON.stringify({ mcpServers: { [name]: server } })

/** Nothing for what could not be imported anyway. */
function describe(key: string, found: FoundServer, conflict: DiscoveredItem['conflict'], hasSaved: (name: string) => boolean): DiscoveredItem | undefined {
  try {
    const { manifest, held, requiredKeys } = takeKeys(readServers(textOf(found, found.name)).manifest, NOBODY, { hasSaved, moveCommandKeyTo: 'API_KEY' })
    const [server] = manifest.servers
    if (!server) return undefined
    const label = (name: string): string => name.replace(/^IMPORT_[0-9A-F]{32}_/, '')
    const secrets = [...[...held.keys()].map((name) => ({ name: label(name), kind: 'stored' as const })), ...requiredKeys.map(({ name }) => ({ name: label(name), kind: 'needed' as const }))]
    return {
      key, kind: 'mcp', name: cutText(found.name, 200), conflict,
      description: cutText(server.transport === 'stdio' ? [server.command, ...server.args].join(' ') : new URL(server.url).host, 1024),
      secrets: secrets.slice(0, 64).map((secret) => ({ ...secret, existing: hasSaved(secret.name) })),
      ...(server.transport === 'stdio' && server.cwd !== undefined && { workingDirectory: server.cwd }),
    }
  } catch {
    return undefined
  }
}
