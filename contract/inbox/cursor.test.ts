/*
 * Tests that InboxCursorSchema takes what inboxCursor builds and refuses cursors with missing,
 * surplus or malformed parts.
 */
import { expect, it } from 'vitest'

import { inboxCursor, InboxCursorSchema } from './cursor.ts'

const at = new Date(0).toISOString()

// The first key contains a | and passes because it is percent-encoded; the last row is refused for
// its length.
it.each([
  [inboxCursor(at, 'approval', 'a|b 审批'), true],
  [`${at}|approval`, false],
  [`${at}|approval|a|b`, false],
  [`${at}|approval|`, false],
  [`${at}|approval|%`, false],
  [`${at}|other|a`, false],
  ['yesterday|approval|a', false],
  [inboxCursor(at, 'approval', 'a'.repeat(1024)), false],
])('%j is a cursor: %s', (cursor, isCursor) => {
  expect(InboxCursorSchema.safeParse(cursor).success).toBe(isCursor)
})
