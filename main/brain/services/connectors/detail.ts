/*
 * Gathers into one object what is shown of a connection, from its stored settings, its server's
 * declaration and the state of its sign-in. The values are worked out anew with each call, which
 * has to wait just for the search for an installed Node.js.
 */
import type { ConnectorDetail } from '#contract/connectors/methods.ts'
import { connectorEndpointSite } from '#contract/permissions/site.ts'
import { SecretNameSchema } from '#contract/secrets/secret.ts'

import type { Brain } from '../../brain.ts'
import { ownKeys, signsInThroughBrowser } from './authorize.ts'
import type { Found } from './connectors.ts'
import { services as connectorsOf } from './index.ts'
import { programPath, startupSeconds, usesOwnNode, usesPackageRunner } from './launching.ts'

/** All that the pages show of one connection. */
export async function detailOf(brain: Brain, { connector, installation, server }: Found): Promise<ConnectorDetail> {
  const { settings } = connector
  const isLocal = server.transport === 'stdio'
  // `keyPrefix` begins the names of an import's own keys with `IMPORT_`, so those are left out of
  // the shared secrets.
  const own = server.auth.secretNames.filter((name) => !name.startsWith('IMPORT_'))
  // The person's own setting wins, then the server's. With neither, a local `npx` server gets 180
  // seconds and a remote one 60.
  const seconds = startupSeconds(server, settings.startupTimeoutSec)
  // A remote server counts as declaring one site, that of its own endpoint.
  const declared = isLocal ? server.networkDomains : [connectorEndpointSite(new URL(server.url))]
  return {
    connector: connectorsOf(brain).shown(connector),
    access: installation.access,
    auth: connectorsOf(brain).signIns.has(connector.id) ? 'oauth' : server.auth.kind,
    canReplaceCredential: ownKeys({ server, installation }).length > 0,
    canAuthorizeInBrowser: signsInThroughBrowser(server),
    canAddRemoteKey: signsInThroughBrowser(server),
    hasSavedOAuth: connectorsOf(brain).signIns.has(connector.id),
    networkDomains: settings.networkDomains,
    declaredNetworkDomains: declared,
    blockedNetworkSites: settings.blockedSites.map((site) => ({ ...site, sessionDenied: false })),
    networkMode: !isLocal ? 'remote' : settings.outsideSandbox === undefined ? 'sandbox' : 'unisolated',
    canEditNetworkDomains: isLocal && settings.outsideSandbox === undefined,
    canUpdateFromSource: installation.package.sourcePath !== undefined && installation.package.template !== undefined,
    sharedSecretNames: own.filter((name) => SecretNameSchema.safeParse(name).success),
    bundledNode: isLocal && (await usesOwnNode(server, programPath(brain))),
    startup: { seconds, ...(settings.startupTimeoutSec !== undefined && { override: settings.startupTimeoutSec }), packageRunner: isLocal && usesPackageRunner(server) },
  }
}
