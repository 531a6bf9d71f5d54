/*
 * Puts the memory proposals that still wait into the inbox, as a list, a count and single items.
 * `select` and `counts` are built on the same condition, so the number agrees with the list.
 * `item` then takes a listed row and loads the proposal with the place it came from.
 */
import type { InboxRow, InboxSource, ItemOf } from '../inbox/source.ts'
import { inboxOrigin } from '../inbox/origin.ts'
import type { Store } from '../store.ts'

/**
 * Ends in a WHERE clause, so a further condition has to be joined with AND. The inner join leaves
 * out proposals whose Bot is archived or has no row.
 */
const waiting = `scoped_memory_proposals AS proposal JOIN bots ON bots.id = proposal.bot_id AND bots.archived_at IS NULL WHERE proposal.status = 'pending'`

/** What Bots would like to remember. */
export const memoryInboxSource = {
  select: `SELECT 'memory' AS kind, proposal.id, proposal.created_at AS at, coalesce(message_id, '') AS messageId FROM ${waiting}`,
  counts: { memory: `SELECT count(*) AS count FROM ${waiting}` },
  // `get` doesn't look at the status, so a proposal settled after the listing still comes back;
  // one without a readable row throws.
  item(store: Store, { id, messageId }: InboxRow): ItemOf<'memory'> {
    const proposal = store.memoryProposals.get(id)
    if (!proposal) throw new Error('memory_inbox_unavailable')
    const { conversationId, conversationKind, ...origin } = inboxOrigin(store, { messageId, botId: proposal.botId })
    return { proposal, conversationId, conversationKind, origin: { ...origin, conversationId, conversationKind } }
  },
} satisfies InboxSource
