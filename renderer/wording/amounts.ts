import type { Translator } from '#contract/text/translator.ts'

export const grouped = (count: number): string => count.toLocaleString()

/** In words as short as a row of facts needs them. */
export function formatDuration(milliseconds: number, t: Translator): string {
  const seconds = Math.round(milliseconds / 1000)
  if (seconds < 60) return t('duration.seconds', { seconds: milliseconds < 10_000 ? (milliseconds / 1000).toFixed(1) : seconds })
  if (seconds < 3600) return t('duration.minutes', { minutes: Math.floor(seconds / 60), seconds: seconds % 60 })
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor((seconds % 3600) / 60)]
  return minutes === 0 ? t('duration.fullHours', { hours }) : t('duration.hours', { hours, minutes })
}

/** Most replies cost less than a cent. */
export function formatUsd(dollars: number): string {
  if (dollars > 0 && dollars < 0.0001) return '< $0.0001'
  return `$${dollars.toFixed(dollars > 0 && dollars < 0.1 ? 4 : 2)}`
}
