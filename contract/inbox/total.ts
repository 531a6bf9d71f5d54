import type { InboxCounts } from './item.ts'

/** How many things wait; drafts are no items of their own. */
export function inboxTotal(counts: InboxCounts): number {
  const { draft: _draft, ...waiting } = counts
  return Object.values(waiting).reduce((sum, count) => sum + count, 0)
}
