/*
 * Lists the places that a connection's data goes to, with the same categories and time of last use
 * for each. What decides is whether the server runs here or at a remote address.
 */
import type { ConnectionDestination } from '#contract/connectors/activity.ts'
import { connectorEndpointSite, ConnectorNetworkSiteSchema } from '#contract/permissions/site.ts'

import type { Brain } from '../../brain.ts'
import type { Connectors, Found } from './connectors.ts'

/** Where the data of a connection goes: to its server, and for one on this computer also to the sites that it may reach. */
export function destinationsOf({ store }: Brain, connectors: Connectors, { connector, server }: Found): ConnectionDestination[] {
  const { id, settings } = connector
  const hasKey = server.auth.secretNames.length > 0 || connectors.signIns.has(id)
  const categories: ConnectionDestination['categories'] = [
    'requests', ...(settings.confirmationMode === 'read_only' ? [] : ['written_content' as const]), ...(hasKey ? ['credential' as const] : []),
  ]
  const isLocal = server.transport === 'stdio'
  const sites = isLocal ? [...settings.networkDomains, ...server.networkDomains] : [connectorEndpointSite(new URL(server.url))]
  // A site that the schema rejects drops out, and one named by both the settings and the server
  // counts once.
  const named = new Set(sites.flatMap((site) => ConnectorNetworkSiteSchema.safeParse(site).data ?? []))
  // A remote address that the schema rejected leaves `named` empty; `this_computer` then stands
  // in, so the list has at least one entry.
  const places: ConnectionDestination['destination'][] = [
    ...(isLocal || named.size === 0 ? [{ kind: 'this_computer' as const }] : []), ...Array.from(named, (domain) => ({ kind: 'domain' as const, domain })),
  ]
  const lastAt = store.connectionUses.lastAt(id)
  return places.map((destination) => ({ destination, categories, lastAt }))
}
