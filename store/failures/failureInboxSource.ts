import type { InboxRow, InboxSource, ItemOf } from '../inbox/source.ts'
import type { Store } from '../store.ts'

/** One failure passes by itself, and so may a second. */
const TOLD_FROM = 3
const told = `FROM background_failures WHERE streak >= ${TOLD_FROM}`

/** Work that nobody looks at and that keeps failing. */
export const failureInboxSource = {
  select: `SELECT 'background_task' AS kind, id, first_failed_at AS at, '' AS messageId ${told}`,
  counts: { background_task: `SELECT count(*) AS count ${told}` },
  item(store: Store, { id }: InboxRow): ItemOf<'background_task'> {
    const health = store.backgroundFailures.get(id)
    if (!health) throw new Error('background_failure_unavailable')
    return { health }
  },
} satisfies InboxSource
