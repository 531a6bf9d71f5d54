/*
 * Turns days and parsed values into words for a locale through Intl.DateTimeFormat. Chinese
 * locales get the weekday formatted apart and set after the date; for the others Intl decides the
 * order. The current day is passed in by the caller and only its year is used.
 */
import { clockText, type DateMode, makeDay, type ValueParts } from './day.ts'

const isChinese = (locale: string): boolean => locale.toLowerCase().startsWith('zh')

const format = (day: Date, locale: string, options: Intl.DateTimeFormatOptions): string =>
  new Intl.DateTimeFormat(locale, options).format(day)

export const monthTitle = (day: Date, locale: string): string => format(day, locale, { month: 'long', year: 'numeric' })

export const fullDayLabel = (day: Date, locale: string): string => format(day, locale, { dateStyle: 'full' })

export interface WeekdayHead {
  short: string
  long: string
  isWeekend: boolean
}

export function weekdayHeads(locale: string, weekStartsOn: number): WeekdayHead[] {
  return Array.from({ length: 7 }, (_, index) => {
    // Wraps a week that doesn't begin on Sunday: from Monday (1), index 6 gives 7 % 7 = 0, which
    // puts Sunday last.
    const weekday = (index + weekStartsOn) % 7
    // 1 November 2026 is a Sunday.
    const day = makeDay(2026, 10, 1 + weekday)
    return {
      short: format(day, locale, { weekday: isChinese(locale) ? 'narrow' : 'short' }),
      long: format(day, locale, { weekday: 'long' }),
      isWeekend: weekday === 0 || weekday === 6,
    }
  })
}

/** The day in words; this year's goes without saying. */
export function dayText(day: Date, locale: string, now: Date): string {
  const year = day.getFullYear() === now.getFullYear() ? {} : ({ year: 'numeric' } as const)
  return isChinese(locale)
    ? `${format(day, locale, { ...year, month: 'long', day: 'numeric' })} ${format(day, locale, { weekday: 'short' })}`
    : format(day, locale, { ...year, weekday: 'short', month: 'short', day: 'numeric' })
}

export function valueText(mode: DateMode, { day, hour, minute }: ValueParts, locale: string, now: Date): string {
  // Half a clock counts as none. The test is for undefined because 0 is a real hour and a real
  // minute.
  const clock = hour === undefined || minute === undefined ? '' : clockText(hour, minute)
  if (mode === 'time') return clock
  // A clock without its day gives no text, also for a datetime.
  if (!day) return ''
  const words = dayText(day, locale, now)
  return mode === 'datetime' && clock ? `${words} · ${clock}` : words
}
