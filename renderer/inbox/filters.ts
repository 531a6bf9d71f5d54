/*
 * Sorts the kinds of inbox items into groups and tells, for one group or for none, which kinds to
 * show and how many items wait. `inboxCount` goes through `kindsShown`, so a number covers the
 * same kinds as the list it belongs to.
 */
import type { InboxKind } from '#contract/inbox/cursor.ts'
import type { InboxCounts } from '#contract/inbox/item.ts'

/** Every kind belongs to one of them. */
export const inboxGroups = {
  confirmation: ['approval', 'group_plan', 'memory'],
  action: ['user_question', 'group_plan_action', 'provider', 'connector_auth', 'computer_handoff', 'background_task'],
  routines: ['routine_approval', 'routine_missed', 'routine_proposal', 'routine_trigger_error', 'routines_paused_away'],
  personal_todo: ['personal_todo'],
} as const satisfies Record<string, readonly InboxKind[]>

export type InboxGroup = keyof typeof inboxGroups
/** Todos have a view of their own. */
export type InboxFilter = Exclude<InboxGroup, 'personal_todo'>

/**
 * Written out by hand: the type does not demand that a new group is added here.
 */
export const inboxFilters: readonly InboxFilter[] = ['confirmation', 'action', 'routines']

const kindsOf = (group: InboxGroup): readonly InboxKind[] => inboxGroups[group]

/** Nothing chosen is everything. */
export const kindsShown = (group?: InboxGroup): readonly InboxKind[] => (group ? kindsOf(group) : Object.values(inboxGroups).flat())

/**
 * A kind without a count adds 0.
 */
export const inboxCount = (counts: InboxCounts, group?: InboxGroup): number => kindsShown(group).reduce((total, kind) => total + (counts[kind] ?? 0), 0)
