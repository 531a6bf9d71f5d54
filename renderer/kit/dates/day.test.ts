/*
 * Checks how calendar days are read, written and stepped, and the words made from them. Months
 * count from 0 in makeDay, so the shared day is 9 November 2026, a Monday. It serves as the
 * fallback day and as the current date, so no result hangs on the real clock.
 */
import { expect, test } from 'vitest'

import { addDays, addMonths, dayKey, formatValue, makeDay, monthGrid, nextMonday, parseValue, withinRange } from './day.ts'
import { valueText, weekdayHeads } from './dayTexts.ts'

const now = makeDay(2026, 10, 9)

// A bad part drops out alone: 25:00 is no clock, but the day before it stands. toEqual passes over
// undefined keys, so a day of undefined equals {}.
test.each([
  ['date', '2026-02-31', {}],
  ['date', '2026-13-01', {}],
  ['time', '9:05', {}],
  ['time', '24:00', {}],
  ['time', '23:59', { hour: 23, minute: 59 }],
  ['datetime', '2026-02-28T25:00', { day: makeDay(2026, 1, 28) }],
  ['datetime', '2026-02-28T18:30', { day: makeDay(2026, 1, 28), hour: 18, minute: 30 }],
] as const)('the %s value %s', (mode, value, parts) => {
  expect(parseValue(mode, value)).toEqual(parts)
})

test('what is missing from a value is filled in', () => {
  expect(formatValue('datetime', {}, now)).toBe('2026-11-09T09:00')
  expect(formatValue('datetime', { hour: 18, minute: 5 }, now)).toBe('2026-11-09T18:05')
  expect(formatValue('time', {}, now)).toBe('09:00')
})

test('days stay days of the calendar', () => {
  expect(dayKey(addMonths(makeDay(2026, 0, 31), 1))).toBe('2026-02-28')
  // Eleven months back is February 2025, where 31 is cut to 28 instead of rolling into March.
  expect(dayKey(addMonths(makeDay(2026, 0, 31), -11))).toBe('2025-02-28')
  expect(dayKey(addDays(makeDay(2026, 2, 28), 2))).toBe('2026-03-30')
  // The 1st is a Sunday and leads to the 2nd; the 2nd is itself a Monday and leads a week on, to
  // the 9th.
  expect([1, 2, 7].map((date) => dayKey(nextMonday(makeDay(2026, 10, date))))).toEqual(['2026-11-02', '2026-11-09', '2026-11-09'])
  expect([1, 0].map((weekStart) => monthGrid(now, weekStart)[0]?.[0]).map((day) => day && dayKey(day))).toEqual(['2026-10-26', '2026-11-01'])
  expect([['2026-11-09'], ['2026-11-10T00:00'], [undefined, '2026-11-08'], ['', '']].map(([min, max]) => withinRange(now, min, max)))
    .toEqual([true, false, false, true])
})

test.each([
  ['zh-CN', '2026-11-09T09:30', '11月9日 周一 · 09:30'],
  ['zh-CN', '2027-11-09', '2027年11月9日 周二'],
  ['en-US', '2026-11-09T09:30', 'Mon, Nov 9 · 09:30'],
  ['en-US', '2027-11-09', 'Tue, Nov 9, 2027'],
])('%s reads %s', (locale, value, text) => {
  expect(valueText('datetime', parseValue('datetime', value), locale, now)).toBe(text)
})

test('weeks begin where the reader expects', () => {
  expect(weekdayHeads('zh-CN', 1).map(({ short }) => short).join('')).toBe('一二三四五六日')
  expect(weekdayHeads('en-US', 0)[0]).toEqual({ short: 'Sun', long: 'Sunday', isWeekend: true })
})
