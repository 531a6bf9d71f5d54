/*
 * Turns due dates and calendar days into text in the chosen language. The day goes through `Intl`,
 * while the time is copied as written by `clockOf` and not converted.
 */
import type { PersonalTodo } from '#contract/todos/todo.ts'
import type { Language } from '#contract/text/language.ts'

import { parseDay } from '../kit/dates/day.ts'
import { clockOf } from './todoDays.ts'

/**
 * Built once on loading and reused; a further language needs its entry here.
 */
const formats = (options: Intl.DateTimeFormatOptions) => ({ zh: new Intl.DateTimeFormat('zh', options), en: new Intl.DateTimeFormat('en', options) })
const short = formats({ month: 'short', day: 'numeric', weekday: 'short' })
const shortWithYear = formats({ year: 'numeric', month: 'short', day: 'numeric' })
const full = formats({ dateStyle: 'full' })
const month = formats({ year: 'numeric', month: 'long' })
const weekday = formats({ weekday: 'short' })

const HALF_YEAR = 183 * 86_400_000

/** Such as "Wed, Mar 4 09:30"; a day that is far away has its year in place of the weekday. */
export function dueText(dueAt: string, language: Language, now = new Date()): string {
  const day = parseDay(dueAt)
  // Text that isn't a day is shown as it came.
  if (!day) return dueAt
  // Counts both ways: seen from 4 March 2026, 1 August has its weekday, 1 October and the previous
  // August their year.
  const format = (Math.abs(day.getTime() - now.getTime()) < HALF_YEAR ? short : shortWithYear)[language]
  return [format.format(day), clockOf({ dueAt })].filter(Boolean).join(' ')
}

/** From its first day to its last one. */
export const spanText = ({ dueAt, endAt }: Pick<PersonalTodo, 'dueAt' | 'endAt'>, language: Language): string =>
  [dueAt, endAt].flatMap((at) => (at ? dueText(at, language) : [])).join(' – ')

export const fullDay = (day: Date, language: Language): string => full[language].format(day)
export const monthName = (day: Date, language: Language): string => month[language].format(day)
export const weekdayName = (day: Date, language: Language): string => weekday[language].format(day)
