import { expect, test } from 'vitest'

import { localDeadline, overdue, todoOnDay, weekLanes } from './todoDays.ts'

/**
 * Months count from 0, so this is 4 March. `localDeadline` builds the timed rows in the same local
 * zone, so they hold anywhere.
 */
const noon = new Date(2026, 2, 4, 12)

test.each([
  [{ dueAt: '2026-03-03' }, true],
  [{ dueAt: '2026-03-04' }, false],
  [{ dueAt: '2026-03-01', endAt: '2026-03-04' }, false],
  [{ dueAt: '2026-03-01', endAt: '2026-03-03' }, true],
  [{ dueAt: localDeadline('2026-03-04', '11:59') }, true],
  [{ dueAt: localDeadline('2026-03-04', '12:01') }, false],
  [{ dueAt: '2026-03-03', status: 'done' as const }, false],
  [{ dueAt: null }, false],
])('at noon of the fourth %j is overdue: %s', (todo, isLate) => {
  // A status in the row replaces the default `open`.
  expect(overdue({ status: 'open', ...todo }, noon)).toBe(isLate)
})

test('what takes several days keeps one lane, and what finds none is counted', () => {
  const days = ['2026-03-01', '2026-03-02', '2026-03-03', '2026-03-04']
  const trip = { id: 'trip', dueAt: '2026-03-02', endAt: '2026-03-09' }
  const [call, bank, tax] = ['call', 'bank', 'tax'].map((id) => ({ id, dueAt: '2026-03-03T09:00:00+00:00' }))
  const week = weekLanes(days, [trip, call!, bank!, tax!])
  // On the third day `trip` and `call` take both lanes; `bank` and `tax` only raise the count to
  // 4.
  expect(week.map(({ lanes, count }) => [...lanes.map((todo) => todo?.id), count])).toEqual([
    [undefined, undefined, 0], ['trip', undefined, 1], ['trip', 'call', 4], ['trip', undefined, 1],
  ])
  expect([todoOnDay(trip, '2026-03-09'), todoOnDay(trip, '2026-03-10')]).toEqual([true, false])
})
