import type { InboxRow, InboxSource, ItemOf } from '../inbox/source.ts'
import type { Store } from '../store.ts'
import { pendingPlanActionRows, pendingPlanRows } from './pendingPlans.ts'

const select = (kind: string, rows: string): string => `SELECT '${kind}' AS kind, id, at, messageId FROM (${rows})`
const count = (rows: string): string => `SELECT count(*) AS count FROM (${rows})`

/** Plans that the person is to confirm, to change or to give a larger budget. */
export const planInboxSource = {
  select: select('group_plan', pendingPlanRows),
  counts: { group_plan: count(pendingPlanRows) },
  item(store: Store, { messageId }: InboxRow): ItemOf<'group_plan'> {
    const plan = store.groupPlans.get(messageId)
    if (!plan) throw new Error('group_plan_inbox_unavailable')
    const { message, card } = plan
    return { messageId, conversationId: message.conversationId, card, groupId: card.groupId }
  },
} satisfies InboxSource

/** Messages of a coordinator that ask the person to decide how a plan goes on. */
export const planActionInboxSource = {
  select: select('group_plan_action', pendingPlanActionRows),
  counts: { group_plan_action: count(pendingPlanActionRows) },
  item(store: Store, { messageId }: InboxRow): ItemOf<'group_plan_action'> {
    const message = store.messages.get(messageId)
    const groupId = message && store.topics.get(message.conversationId)?.groupId
    if (!groupId) throw new Error('group_plan_action_unavailable')
    return { message, groupId }
  },
} satisfies InboxSource
