import type { InboxKind } from '#contract/inbox/cursor.ts'
import type { InboxCounts } from '#contract/inbox/item.ts'

/** Every kind belongs to one of them. */
export const inboxGroups = {
  confirmation: ['approval', 'group_plan', 'memory'],
  action: ['user_question', 'group_plan_action', 'provider', 'connector_auth', 'computer_handoff', 'background_task', 'personal_todo'],
  routines: ['routine_approval', 'routine_missed', 'routine_proposal', 'routine_trigger_error', 'routines_paused_away'],
} as const satisfies Record<string, readonly InboxKind[]>

export type InboxFilter = keyof typeof inboxGroups

export const inboxFilters: readonly InboxFilter[] = ['confirmation', 'action', 'routines']

export const kindsOf = (filter: InboxFilter): readonly InboxKind[] => inboxGroups[filter]

export const inboxCount = (counts: InboxCounts, filter?: InboxFilter): number =>
  (filter ? kindsOf(filter) : inboxFilters.flatMap(kindsOf)).reduce((total, kind) => total + (counts[kind] ?? 0), 0)
