/*
 * Formats a moment in English whatever the language, so that digits and the `GMT` prefix stay
 * fixed, then picks the parts by type to put them in its own order. An invalid time or zone throws
 * a RangeError.
 */
import type { Language } from '#contract/text/language.ts'

/** A moment as the calendar's own time zone writes it, with the zone's name. */
export function calendarTimeLabel(time: string, timeZone: string, language: Language): string {
  const format = new Intl.DateTimeFormat('en', {
    timeZone, year: 'numeric', month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23', timeZoneName: 'longOffset',
  })
  const parts = Object.fromEntries(format.formatToParts(new Date(time)).map(({ type, value }) => [type, value]))
  const { year, month, day, hour, minute, second, timeZoneName = '' } = parts
  const clock = `${year}-${month}-${day} ${hour}:${minute}${second === '00' ? '' : `:${second}`}`
  // Only whole hours are shortened: `GMT+08:00` becomes `GMT+8`, while `GMT+05:30` doesn't match
  // and stays.
  const offset = timeZoneName === 'GMT' ? 'GMT+0' : timeZoneName.replace(/^(GMT[+-])0?(\d+):00$/, '$1$2')
  return language === 'zh' ? `${clock}（${timeZone}, ${offset}）` : `${clock} (${timeZone}, ${offset})`
}
