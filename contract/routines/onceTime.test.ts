/*
 * Checks that a one-off time comes as local wall-clock text with a named zone beside it; an offset
 * is refused in either.
 */
import { expect, test } from 'vitest'

import { OnceTimeInputSchema } from './onceTime.ts'

// Berlin's clocks skip 02:30 on this date, yet the first row passes: the input is judged by its
// form, not by whether the time occurs.
test.each([
  ['2026-03-29T02:30', 'Europe/Berlin', true],
  ['2026-03-29T02:30:15.5', 'UTC', true],
  ['2026-03-29T02:30:15Z', 'UTC', false],
  ['2026-03-29T02:30+01:00', 'UTC', false],
  ['2026-03-29', 'UTC', false],
  ['2026-03-29T02:30:15.1234', 'UTC', false],
  ['2026-03-29T02:30', '+01:00', false],
  ['2026-03-29T02:30', 'Europe/Nowhere', false],
])('%s in %s is a wall-clock time: %s', (localTime, timezone, isValid) => {
  expect(OnceTimeInputSchema.safeParse({ localTime, timezone }).success).toBe(isValid)
})
