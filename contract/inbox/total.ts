import type { InboxCounts } from './item.ts'

/** How many things wait; drafts are no items of their own. */
export const inboxTotal = ({ draft: _, ...waiting }: InboxCounts): number => Object.values(waiting).reduce((sum, count) => sum + count, 0)
