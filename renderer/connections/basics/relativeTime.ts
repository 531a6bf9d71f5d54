import type { Language } from '#contract/text/language.ts'

const units = [['second', 60], ['minute', 60], ['hour', 24], ['day', 30], ['month', 12]] as const

/** A moment as seen from now, in words: "yesterday", "in two hours". */
export function relativeTime(at: string, language: Language, now = Date.now()): string {
  const words = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
  let value = Math.round((Date.parse(at) - now) / 1000)
  for (const [unit, most] of units) {
    if (Math.abs(value) < most) return words.format(value, unit)
    value = Math.round(value / most)
  }
  return words.format(value, 'year')
}
