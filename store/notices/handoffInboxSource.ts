/*
 * Feeds pending desktop handoffs into the inbox. The SQL finds and counts them, and item then
 * loads the notice and its topic for one found row to build what is shown.
 */
import { inboxOrigin } from '../inbox/origin.ts'
import type { InboxRow, InboxSource, ItemOf } from '../inbox/source.ts'
import type { Store } from '../store.ts'

/**
 * Shared by the list and the count, so that both cover the same rows.
 */
const waiting = "FROM chat_notices WHERE kind = 'computer_handoff' AND notice ->> '$.status' = 'pending'"

/** Steps on the desktop that a Bot can't take without the person. */
export const handoffInboxSource = {
  select: `SELECT 'computer_handoff' AS kind, id, created_at AS at, '' AS messageId ${waiting}`,
  counts: { computer_handoff: `SELECT count(*) AS count ${waiting}` },
  item(store: Store, { id }: InboxRow): ItemOf<'computer_handoff'> {
    const notice = store.notices.get(id)
    // Without a notice this stays undefined, so the check below covers a missing notice and a
    // missing topic alike.
    const topic = notice && store.topics.get(notice.conversationId)
    // The check of the kind also narrows the type, which the returned item needs.
    if (notice?.kind !== 'computer_handoff' || !topic) throw new Error('handoff_inbox_unavailable')
    const { botId, conversationId } = notice
    return { notice, conversationKind: topic.kind, conversationTitle: topic.title ?? null, origin: inboxOrigin(store, { botId, conversationId }) }
  },
} satisfies InboxSource
