/*
 * Checks how a card stands around its deadline and how the seconds left are written.
 */
import { expect, test } from 'vitest'

import { approvalCountdown, approvalDeadline } from './deadline.ts'

// Seconds round up: 1500 ms gives 2 and 1 ms still gives 1, so a card reaches 0 only at its
// deadline. From then on a routine's card or a settings change expires, while the others pause.
test.each([
  [1500, {}, { remaining: 2, paused: false, expired: false }],
  [1, {}, { remaining: 1, paused: false }],
  [0, { routineRunId: null }, { remaining: 0, paused: true, expired: false }],
  [-5, { routineRunId: 'a' }, { remaining: 0, paused: false, expired: true }],
  [0, { category: 'settings_change' as const }, { paused: false, expired: true }],
])('%i ms before its deadline a card with %j is %j', (left, more, state) => {
  expect(approvalDeadline({ category: 'web', expiresAt: new Date(1_000_000 + left).toISOString(), ...more }, 1_000_000)).toMatchObject(state)
})

test('the time left reads like a clock', () => {
  expect([0, 59, 60, 3599, 3725, 36_000].map(approvalCountdown)).toEqual(['0:00', '0:59', '1:00', '59:59', '1:02:05', '10:00:00'])
})
