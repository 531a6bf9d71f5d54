/*
 * Sorts the running tools, open approvals and run activity of several Bots by message id, so that
 * each timeline row can look up its own.
 */
import type { LocalActivityState } from '../../activity/localActivity.ts'
import type { MessageActivity } from '../../messages/shownMessage.ts'

/** What Bots do right now, by the message that it belongs to. */
export const groupActivity = (bots: readonly LocalActivityState[]): Map<string, MessageActivity> =>
  new Map(bots.flatMap((bot) => [...activityOf(bot)]))

function activityOf({ tools, approvals, runActivity }: LocalActivityState): Map<string, MessageActivity> {
  const toolsOf = Map.groupBy(tools, ({ messageId }) => messageId)
  const approvalsOf = Map.groupBy(approvals, ({ messageId }) => messageId)
  // A message counts as soon as one of the three names it; a run activity alone is enough, and the
  // tools and approvals are then empty lists.
  const ids = new Set([...toolsOf.keys(), ...approvalsOf.keys(), ...(runActivity ? [runActivity.messageId] : [])])
  return new Map(
    Array.from(ids, (id) => [
      id,
      {
        tools: toolsOf.get(id) ?? [],
        approvals: approvalsOf.get(id) ?? [],
        runActivity: runActivity?.messageId === id ? runActivity : undefined,
      },
    ]),
  )
}
