/*
 * Opens the MCP client of one connection, by starting a local server or by reaching a remote one.
 * `openConnection` first fills the keys into the environment or the headers, then hands over to
 * `openLocal` or `openRemote`, with the signal, the time limit and the callbacks bundled in
 * `client`. Both turn a failure into a `StartFault` with a code but let an abort through as it is,
 * so that a stop can be told from a fault.
 */
import { join } from 'node:path'

import type { AuthProvider } from '@modelcontextprotocol/client'

import type { ManifestServer } from '#contract/plugins/manifest.ts'
import { referencedSecrets, replaceReferences } from '#contract/plugins/manifest.ts'
import { isUnauthorized, McpClient, type McpClientOptions, type Tool } from '#platform/mcp/client.ts'
import { createHttpTransport } from '#platform/mcp/httpTransport.ts'
import type { StoredConnector } from '#store/connectors/connectorsRepo.ts'
import type { Installation } from '#store/connectors/installationsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { ConnectionKeys } from './keys.ts'
import { connectionFolder, programPath, startupSeconds } from './launching.ts'
import { type LocalServer, startLocalServer } from './localServer.ts'
import { commandDigest } from './outsideSandbox.ts'
import { packageSites } from './packageSites.ts'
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
  /** How a remote server is signed in to that gets no key. */
  readonly auth: AuthProvider
  /** The sandbox kept its server from a site. */
  readonly onRefused: (target: string) => void
}

type Waiting = Omit<McpClientOptions, 'transport'>

/** Starts a connection's server, or reaches it, and learns its tools. Fails with a `StartFault`. */
export async function openConnection(brain: Brain, options: OpenOptions): Promise<McpClient> {
  const { connector: { settings, installationId }, installation, server, keys, signal, onToolsChanged, onClosed, onRefused } = options
  const openTimeoutMs = startupSeconds(server, settings.startupTimeoutSec) * 1000
  const client = { signal, openTimeoutMs, onToolsChanged, onClosed }
  if (server.transport === 'http') return openRemote(server, await withKeys(server.headers, keys), client, options.auth)
  const { outsideSandbox } = settings
  // The consent to run outside the sandbox holds for one command, by its digest. If the command
  // has changed since, the start ends here, before a process exists.
  if (outsideSandbox !== undefined && outsideSandbox !== commandDigest(server)) throw new StartFault('outside_sandbox_reconfirm')
  const path = programPath(brain)
  const local = await startLocalServer({
    server, signal, onRefused,
    env: await withKeys(server.env, keys),
    folder: connectionFolder(brain.dataDir, installationId, server.id),
    writable: chosenFolders(installation.package),
    readable: [join(brain.dataDir, 'plugins', installationId)],
    // Whoever writes there decides what Bots may do.
    hidden: [brain.dataDir],
    sites: [...settings.networkDomains, ...server.networkDomains, ...(await packageSites(server, path))],
    runsOutside: outsideSandbox !== undefined,
    path,
  })
  return openLocal(local, client)
}

async function openLocal({ transport, failure }: LocalServer, client: Waiting): Promise<McpClient> {
  const startedAt = performance.now()
  try {
    return await McpClient.open({ ...client, transport })
  } catch (error) {
    client.signal.throwIfAborted()
    // The time passed decides what counts as a timeout: with a limit of 60 seconds, an error after
    // 12 isn't one.
    const details = await failure(performance.now() - startedAt >= client.openTimeoutMs)
    // The code puts the timeout first, while `details.reason` may say more: a server that waited
    // at a password prompt gets the code `timeout` and the reason `password_prompt`.
    const code = details.timedOut ? 'timeout' : details.reason === 'command_not_found' ? 'command_not_found' : 'start_failed'
    throw new StartFault(code, details, { cause: error })
  }
}

/** Tries the newer way to speak with a server first, and the older one where the server seems to know no other. */
async function openRemote({ url }: Extract<ManifestServer, { transport: 'http' }>, headers: Readonly<Record<string, string>>, client: Waiting, auth: AuthProvider): Promise<McpClient> {
  // Set by the transport during the first attempt, and read only once that has failed.
  let isLegacy = false
  // A configured authorization header, however its name is capitalized, takes the place of the
  // sign-in: the transport then gets no `auth`.
  const hasKey = Object.keys(headers).some((name) => name.toLowerCase() === 'authorization')
  const open = (kind: 'streamable' | 'sse'): Promise<McpClient> => McpClient.open({
    ...client,
    transport: createHttpTransport({
      url, headers, kind, signal: client.signal, startupTimeoutMs: client.openTimeoutMs, auth: hasKey ? undefined : auth,
      ...(kind === 'streamable' && { onLegacy: () => void (isLegacy = true) }),
    }),
  })
  // The clock runs over both attempts: with a limit of 60 seconds, 40 for the first and 25 for the
  // second make a failure count as a timeout.
  const startedAt = performance.now()
  try {
    return await open('streamable').catch((error: unknown) => {
      // Without this, a stop during the first attempt could still lead to a second one.
      client.signal.throwIfAborted()
      // A server that refuses the credentials would gain nothing from the older way; its error
      // goes on and becomes `auth_required`.
      if (!isLegacy || isUnauthorized(error)) throw error
      return open('sse')
    })
  } catch (error) {
    client.signal.throwIfAborted()
    const isTimeout = performance.now() - startedAt >= client.openTimeoutMs
    throw new StartFault(isUnauthorized(error) ? 'auth_required' : isTimeout ? 'timeout' : 'connection_failed', undefined, { cause: error })
  }
}

/** The folders that the person chose for a package's servers to work in. */
const chosenFolders = ({ template, config }: Installation['package']): string[] =>
  (template?.fields ?? []).flatMap(({ key, type }) => (type === 'directory' && typeof config[key] === 'string' ? config[key] : []))

/** Puts the keys where the configuration names them. */
async function withKeys(values: Readonly<Record<string, string>>, keys: ConnectionKeys): Promise<Record<string, string>> {
  const entries = await Promise.all(Object.entries(values).map(async ([name, value]) => {
    const known = new Map<string, string>()
    // Keys are read before the replacing, because reading one is asynchronous and the replacing
    // callback must answer at once. A value may name several secrets, and each is looked up.
    for (const secret of referencedSecrets(value)) {
      const key = await keys.get(secret)
      // One missing key fails the whole opening, before a process is started or a request is sent.
      if (key === undefined) throw new StartFault('secret_required')
      known.set(secret, key)
    }
    return [name, replaceReferences(value, (secret) => known.get(secret) ?? '')]
  }))
  return Object.fromEntries(entries)
}
