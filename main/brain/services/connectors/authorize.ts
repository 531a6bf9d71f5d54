import type { ConnectionToken } from '#contract/connectors/authorization.ts'
import type { ConnectorAuthorizationMethods } from '#contract/connectors/authorization.ts'
import { cutText } from '#contract/common/text.ts'
import { type ManifestServer, secretReference } from '#contract/plugins/manifest.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params, Result } from '#contract/rpc/tables.ts'

import type { Brain } from '../../brain.ts'
import type { Connectors, Found } from './connectors.ts'
import { keyPrefix } from './keys.ts'

type Order = Params<typeof ConnectorAuthorizationMethods, 'connectors.authorize'>
type Begun = Result<typeof ConnectorAuthorizationMethods, 'connectors.authorize'>

const MOST_CONNECTORS = 1000
const MOST_TOKENS = 200

/** Whether the person can sign in through their browser: to a remote server that gets no key. */
export const signsInThroughBrowser = (server: ManifestServer): server is Extract<ManifestServer, { transport: 'http' }> =>
  server.transport === 'http' && !Object.keys(server.headers).some((name) => name.toLowerCase() === 'authorization')

/** The keys that belong to the connection alone; those of the person's saved secrets are changed there. */
export const ownKeys = ({ server, installation }: Pick<Found, 'server' | 'installation'>): string[] =>
  server.auth.secretNames.filter((name) => name.startsWith(keyPrefix(installation.id)))

/** What a configuration calls a key. */
const labelOf = (name: string): string => name.replace(/^IMPORT_[0-9A-F]{32}_(?:S\d+_)?/, '') || 'TOKEN'

/** Takes a new key for a connection, or lets the person sign in to it. What runs with it starts again then. */
export async function authorize(brain: Brain, connectors: Connectors, { token, tokenName, fresh = false, ...change }: Order): Promise<Begun> {
  const found = connectors.checked(change)
  const { connector: { id }, server } = found
  if (token === undefined) {
    if (!signsInThroughBrowser(server)) throw new RpcError(RpcErrorCodes.invalidParams, 'connector_sign_in_unsupported')
    return connectors.signIns.begin(id, server.url, fresh, () => connectors.signedIn(id))
  }
  const own = ownKeys(found)
  const name = tokenName === undefined ? own[0] : own.find((key) => key === tokenName || labelOf(key) === tokenName)
  if (name === undefined && (tokenName !== undefined || !signsInThroughBrowser(server))) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_connector_key')
  await connectors.keys.set(name ?? addKey(brain, found), token.trim())
  connectors.signedIn(id)
  return connectors.signIns.done()
}

/** Gives a remote server a key that had none, and gives back its name. */
function addKey({ store }: Brain, { installation, server }: Found): string {
  const { id, package: held } = installation
  const number = held.manifest.servers.indexOf(server) + 1
  const name = `${keyPrefix(id)}S${number}_TOKEN`
  const servers = held.manifest.servers.map((each): ManifestServer =>
    each.id === server.id && each.transport === 'http'
      ? { ...each, headers: { ...each.headers, Authorization: `Bearer ${secretReference(name)}` }, auth: { kind: 'bearer', secretNames: [...each.auth.secretNames, name] } }
      : each)
  store.installations.change(id, { package: { ...held, manifest: { ...held.manifest, servers } } })
  return name
}

export function tokensOf({ store }: Brain, connectors: Connectors): ConnectionToken[] {
  return store.connectors.list({ limit: MOST_CONNECTORS }).flatMap(({ id }) => {
    const found = connectors.find(id)
    if (!found) return []
    const { connector, installation } = found
    const { originTool } = installation.package
    return ownKeys(found).map((name) => ({
      connectorId: id, connectorName: cutText(connector.name, 200), connectorRevision: connector.revision, installationId: installation.id,
      ...(originTool && { originTool }), name: labelOf(name), hasValue: connectors.keys.has(name),
    }))
  }).slice(0, MOST_TOKENS)
}
