/*
 * Checks when a time label appears between messages and how dates read in both languages.
 */
import { expect, test } from 'vitest'

import { dayOf, listTime, messageClock, messageDateTime, messageTimeLabel } from './timeLabels.ts'

/**
 * Stands in for the translator by showing the key and the time it was given.
 */
const t = (key: string, vars?: Readonly<Record<string, unknown>>): string => (vars ? `${key} ${String(vars['time'])}` : key)
/**
 * Text without a zone is read as local time, so the expected clock times hold in any time zone.
 */
const at = (text: string): string => new Date(text).toISOString()
const today = dayOf(new Date('2026-03-05T23:00'))

// A gap of 14 minutes is silent and one of exactly 15 is not. A clock that ran backwards gives no
// label, but midnight does, even after three minutes.
test.each([
  ['2026-03-05T14:50', '2026-03-05T15:04', undefined],
  ['2026-03-05T14:50', '2026-03-05T15:05', 'workspace.messageToday 15:05'],
  ['2026-03-05T14:50', '2026-03-05T14:00', undefined],
  ['2026-03-04T23:58', '2026-03-05T00:01', 'workspace.messageToday 00:01'],
  [undefined, '2026-03-05T09:05', 'workspace.messageToday 09:05'],
])('after %s, at %s', (previous, time, label) => {
  expect(messageTimeLabel({ at: at(time), previousAt: previous && at(previous), today, language: 'en', t })).toBe(label)
})

test('a topic is told to begin, and another day is named with its year', () => {
  const date = new Date('2026-03-04T09:05')
  expect(messageTimeLabel({ at: date.toISOString(), firstTopicMessage: true, today, language: 'en', t })).toBe(
    `${messageDateTime(date, 'en')} · workspace.newTopic`,
  )
  expect(messageDateTime(date, 'en')).toMatch(/Mar 4, 2026.*09:05/)
  expect(messageDateTime(date, 'zh')).toMatch(/2026年3月4日.*09:05/)
  expect(messageClock(new Date('2026-03-05T00:01'), 'zh')).toBe('00:01')
  expect([listTime(date, 'en', today), listTime(date, 'en', dayOf(date))]).toEqual(['Mar 4', '09:05'])
})
