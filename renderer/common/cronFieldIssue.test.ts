/*
 * Pins what cronFieldIssue reports for valid, unreadable and out-of-range schedules.
 */
import { expect, test } from 'vitest'

import { cronFieldIssue } from './cronFieldIssue.ts'

// "0," fails for the empty part after its comma; 9007199254740992 is 2 ** 53, the first step
// beyond the safe integers.
test.each([
  ['0 9 * * 1-5', undefined],
  [' */15 0,12 1-31/2  1 7 ', undefined],
  ['0 9 * *', 'syntax'],
  ['0 9 * * MON', 'syntax'],
  ['0, 9 * * 1', 'syntax'],
  ['*/0 9 * * *', 'minute'],
  ['5-1 9 * * *', 'minute'],
  ['0 24 * * *', 'hour'],
  ['0 0 0 * *', 'day'],
  ['0 0 1 13 *', 'month'],
  ['0 0 1 1 */9007199254740992', 'weekday'],
])('"%s": %s', (expression, issue) => {
  expect(cronFieldIssue(expression)).toBe(issue)
})
