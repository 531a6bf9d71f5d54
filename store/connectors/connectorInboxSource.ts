import type { InboxRow, InboxSource, ItemOf } from '../inbox/source.ts'
import type { Store } from '../store.ts'

/** One that has never worked is no news: the person is just setting it up. */
const waiting = `FROM connectors WHERE installation_id IS NOT NULL AND catalog_version > 0
  AND settings ->> '$.enabled' AND settings ->> '$.failure' = 'auth_required' AND settings ->> '$.failedAt' IS NOT NULL`

/** Connections that no longer have a valid sign-in. */
export const connectorInboxSource = {
  select: `SELECT 'connector_auth' AS kind, id, settings ->> '$.failedAt' AS at, '' AS messageId ${waiting}`,
  counts: { connector_auth: `SELECT count(*) AS count ${waiting}` },
  item(store: Store, { id }: InboxRow): ItemOf<'connector_auth'> {
    const connector = store.connectors.get(id)
    if (!connector) throw new Error('connector_inbox_unavailable')
    return { connectorId: id, name: connector.name, reason: connector.settings.failure ?? null }
  },
} satisfies InboxSource
