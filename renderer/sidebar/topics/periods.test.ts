/*
 * Checks both borders, midnight and the start of Monday, from either side, and that a date which
 * can't be read counts as earlier.
 */
import { expect, test } from 'vitest'

import { periodOf } from './periods.ts'

// The 4th of March 2026 is a Wednesday.
test.each([
  ['2026-03-04T00:00', '2026-03-04T12:00', 'today'],
  ['2026-03-03T23:59', '2026-03-04T12:00', 'week'],
  ['2026-03-02T00:00', '2026-03-08T12:00', 'week'],
  ['2026-03-01T23:59', '2026-03-02T12:00', 'earlier'],
  ['never', '2026-03-04T12:00', 'earlier'],
])('%s, seen at %s, was %s', (date, now, period) => {
  expect(periodOf(new Date(date), new Date(now))).toBe(period)
})
