import type { Language } from '#contract/text/language.ts'

const MINUTE = 60_000

/** Such as "3 hours ago", always with a number; `justNow` for less than a minute. */
export function inboxAge(at: string, language: Language, justNow: string, now = Date.now()): string {
  const minutes = Math.floor(Math.max(0, now - Date.parse(at)) / MINUTE)
  if (minutes < 1) return justNow
  const format = new Intl.RelativeTimeFormat(language, { numeric: 'always' })
  if (minutes < 60) return format.format(-minutes, 'minute')
  return minutes < 1440 ? format.format(-Math.floor(minutes / 60), 'hour') : format.format(-Math.floor(minutes / 1440), 'day')
}
