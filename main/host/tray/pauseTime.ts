/*
 * Works out when a pause of the routines ends and how the tray words it, with the indefinite pause
 * handled apart from real dates.
 */
import { isIndefinitePause } from '#contract/routines/tray.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

/** The next time that it is eight in the morning here. */
export function nextMorning(now: Date): Date {
  const morning = new Date(now)
  morning.setHours(8, 0, 0, 0)
  // At 07:30 this gives eight o'clock today, and at exactly 08:00 tomorrow's. setDate carries over
  // the end of a month and keeps the local hour.
  if (morning <= now) morning.setDate(morning.getDate() + 1)
  return morning
}

export const isPaused = (until: string | null, now: Date): until is string =>
  until !== null && (isIndefinitePause(until) || new Date(until) > now)

export function pauseLabel(until: string, now: Date, language: Language, t: Translator): string {
  if (isIndefinitePause(until)) return t('tray.routinesPaused')
  const end = new Date(until)
  const sameDay = end.toDateString() === now.toDateString()
  const format = new Intl.DateTimeFormat(language === 'zh' ? 'zh-CN' : 'en', {
    hour: '2-digit',
    minute: '2-digit',
    ...(!sameDay && { month: 'numeric', day: 'numeric' }),
  })
  return t('tray.routinesPausedUntil', { time: format.format(end) })
}
