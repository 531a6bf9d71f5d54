import { isDeepStrictEqual } from 'node:util'

import type { ConnectorSourceDetails, ConnectorSourceMethods } from '#contract/connectors/sourceChanges.ts'
import type { ManifestServer } from '#contract/plugins/manifest.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params, Result } from '#contract/rpc/tables.ts'

import type { Brain } from '../../brain.ts'
import { services as connectorsOf } from '../connectors/index.ts'
import type { Plugins } from './plugins.ts'

type Order = Params<typeof ConnectorSourceMethods, 'connectors.updateFromSource'>
type Outcome = Result<typeof ConnectorSourceMethods, 'connectors.updateFromSource'>
type Change = ConnectorSourceDetails['servers'][number]

/** Reads a package again from where it came from: first to tell what has changed, then, if the person agrees, to take it. */
export async function updateFromSource(brain: Brain, plugins: Plugins, { confirmed, expectedDigest, ...change }: Order): Promise<Outcome> {
  const connectors = connectorsOf(brain)
  const { connector: { id }, installation } = connectors.checked(change)
  const { id: installationId, package: { sourcePath, manifest } } = installation
  const outcome = { installationId, expectedRevision: change.expectedRevision }
  const selection = sourcePath === undefined ? undefined : await brain.host.connectors.adopt({ path: sourcePath, temporary: false }).catch(() => undefined)
  if (!selection) return { ...outcome, state: 'source_not_found', changes: { commands: 0, arguments: 0, envNames: 0, websites: 0, files: 0 } }
  try {
    const read = await brain.host.connectors.read({ ...selection, installationId })
    const next = plugins.readAgain(installation, read.text)
    const servers = differences(manifest.servers, next.manifest.servers)
    const files = read.fileChanges
    const result = {
      ...outcome, sourceDigest: read.sourceDigest, details: { servers, ...(files && { files }) },
      changes: {
        commands: servers.filter(({ command }) => command).length, arguments: servers.filter((server) => server.arguments).length,
        envNames: count(servers, ({ envNames }) => envNames.added.length + envNames.removed.length),
        websites: servers.filter(({ websites }) => !isDeepStrictEqual(websites.before, websites.after)).length,
        files: files ? files.added.length + files.removed.length : 0,
      },
    }
    if (!confirmed) return { ...result, state: 'preview' }
    if (expectedDigest !== read.sourceDigest) throw new RpcError(RpcErrorCodes.pluginImportInvalid, 'source_changed')
    connectors.checked(change)
    const running = brain.store.connectors.of(installationId).filter((each) => connectors.isRunning(each.id))
    await Promise.all(running.map((each) => connectors.stop(each.id)))
    await brain.host.connectors.materialize({ ...selection, installationId, expectedDigest, replace: true })
    plugins.replace(installation, next)
    for (const each of running) if (connectors.find(each.id)) connectors.restartNow(each.id)
    const updated = connectors.find(id)?.connector
    return { ...result, state: 'updated', ...(updated && { connector: connectors.shown(updated), expectedRevision: updated.revision }) }
  } finally {
    await brain.host.connectors.release(selection)
  }
}

function differences(before: readonly ManifestServer[], after: readonly ManifestServer[]): Change[] {
  const ids = new Set([...before, ...after].map(({ id }) => id))
  return Array.from(ids, (id): Change => {
    const [old, now] = [before, after].map((servers) => facts(servers.find((server) => server.id === id)))
    if (!old || !now) throw new TypeError('Two servers to compare')
    return {
      id, ...(old.command !== now.command && { command: { before: old.command, after: now.command } }),
      ...(!isDeepStrictEqual(old.args, now.args) && { arguments: { before: old.args, after: now.args } }),
      envNames: { added: now.names.filter((name) => !old.names.includes(name)), removed: old.names.filter((name) => !now.names.includes(name)) }, websites: { before: old.sites, after: now.sites },
    }
  })
}

function facts(server: ManifestServer | undefined) {
  if (!server) return { command: '', args: [], names: [], sites: [] }
  const sites = server.networkDomains
  return server.transport === 'stdio'
    ? { command: server.command, args: server.args, names: Object.keys(server.env), sites }
    : { command: server.url, args: [], names: Object.keys(server.headers).map((name) => name.slice(0, 64)), sites }
}

const count = (servers: readonly Change[], of: (server: Change) => number): number => servers.reduce((sum, server) => sum + of(server), 0)
