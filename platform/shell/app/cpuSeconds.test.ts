/*
 * Checks both parsers on fixed texts, then the whole way on live processes.
 */
import { expect, test } from 'vitest'

import { cpuSeconds, fromClock, fromStat } from './cpuSeconds.ts'

test('processor time is read from what each system gives', async () => {
  // Behind the last bracket, fields 11 and 12 are 250 and 50: 300 ticks, or 3 seconds.
  expect(fromStat('12 (a) b) S 1 1 1 0 -1 4194560 1 0 0 0 250 50 0 0 20 0 1 0 1 1 1')).toBe(3)
  expect(fromClock('1:02.50')).toBe(62.5)
  // 2 × 86,400 + 3,601 seconds.
  expect(fromClock('2-01:00:01')).toBe(176_401)
  expect(await cpuSeconds(process.pid)).toBeGreaterThan(0)
  expect(await cpuSeconds(2 ** 30)).toBeUndefined()
})
