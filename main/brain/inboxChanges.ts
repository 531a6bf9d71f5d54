import type { Events } from '#contract/events.ts'
import type { Name } from '#contract/rpc/tables.ts'

/** After these something else may wait for the person: a reply can end with a question, for instance. */
export const changesInbox: ReadonlySet<Name<Events>> = new Set<Name<Events>>([
  'approval.requested',
  'approval.resolved',
  'bots.changed',
  'chat.done',
  'chat.notice',
  'connectors.changed',
  'drafts.changed',
  'execution.question.answered',
  'groups.changed',
  'plugins.changed',
])
