import { delimiter, join } from 'node:path'

import type { ManifestServer } from '#contract/plugins/manifest.ts'
import { referencedSecrets, replaceReferences } from '#contract/plugins/manifest.ts'
import { McpClient, type Tool } from '#platform/mcp/client.ts'
import type { StoredConnector } from '#store/connectors/connectorsRepo.ts'
import type { Installation } from '#store/connectors/installationsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { ConnectionKeys } from './keys.ts'
import { type LocalServer, startLocalServer, usesPackageRunner } from './localServer.ts'
import { commandDigest } from './outsideSandbox.ts'
import { StartFault } from './startFault.ts'

export interface OpenOptions {
  readonly connector: StoredConnector
  readonly installation: Installation
  readonly server: ManifestServer
  readonly keys: ConnectionKeys
  /** Ends the connection, also in the middle of its start. */
  readonly signal: AbortSignal
  readonly onToolsChanged: (tools: readonly Tool[]) => void
  readonly onClosed: () => void
  /** The sandbox kept its server from a site. */
  readonly onRefused: (target: string) => void
}

/** How long a server gets for its start: more when it may have to be downloaded first. */
export const startupSeconds = (server: ManifestServer, chosen: number | undefined): number =>
  chosen ?? server.startupTimeoutSec ?? (server.transport === 'stdio' && usesPackageRunner(server) ? 180 : 60)

/** Where programs are: in the folders that the person named, where the terminal looks, and in the system's own. */
export const programPath = ({ store, activity }: Brain): string =>
  [...new Set([...(store.permissions.settings().pathEntries ?? []), ...activity.terminalPath, ...(process.env.PATH ?? '').split(delimiter)])].join(delimiter)

/** Where a connection's server keeps its files. */
export const connectionFolder = (dataDir: string, installationId: string, serverId: string): string =>
  join(dataDir, 'plugin-data', installationId, serverId.replaceAll(/[^\w-]/g, '_').slice(0, 60) || 'server')

/** Starts a connection's server, or reaches it, and learns its tools. Fails with a `StartFault`. */
export async function openConnection(brain: Brain, options: OpenOptions): Promise<McpClient> {
  const { connector: { settings, installationId }, server, keys, signal, onToolsChanged, onClosed, onRefused } = options
  const openTimeoutMs = startupSeconds(server, settings.startupTimeoutSec) * 1000
  const client = { signal, openTimeoutMs, onToolsChanged, onClosed }
  if (server.transport === 'http') throw new StartFault('connection_failed')
  const { outsideSandbox } = settings
  if (outsideSandbox !== undefined && outsideSandbox !== commandDigest(server)) throw new StartFault('outside_sandbox_reconfirm')
  const local = await startLocalServer({
    server, signal, onRefused,
    env: await withKeys(server.env, keys),
    folder: connectionFolder(brain.dataDir, installationId, server.id),
    readable: [join(brain.dataDir, 'plugins', installationId)],
    sites: [...settings.networkDomains, ...server.networkDomains],
    runsOutside: outsideSandbox !== undefined,
    path: programPath(brain),
  })
  return openLocal(local, client)
}

async function openLocal({ transport, failure }: LocalServer, client: Omit<Parameters<typeof McpClient.open>[0], 'transport'>): Promise<McpClient> {
  const startedAt = performance.now()
  try {
    return await McpClient.open({ ...client, transport })
  } catch (error) {
    client.signal.throwIfAborted()
    const details = await failure(performance.now() - startedAt >= client.openTimeoutMs)
    const code = details.timedOut ? 'timeout' : details.reason === 'command_not_found' ? 'command_not_found' : 'start_failed'
    throw new StartFault(code, details, { cause: error })
  }
}

/** Puts the keys where the configuration names them. */
async function withKeys(values: Readonly<Record<string, string>>, keys: ConnectionKeys): Promise<Record<string, string>> {
  const entries = await Promise.all(Object.entries(values).map(async ([name, value]) => {
    const known = new Map<string, string>()
    for (const secret of referencedSecrets(value)) {
      const key = await keys.get(secret)
      if (key === undefined) throw new StartFault('secret_required')
      known.set(secret, key)
    }
    return [name, replaceReferences(value, (secret) => known.get(secret) ?? '')]
  }))
  return Object.fromEntries(entries)
}
