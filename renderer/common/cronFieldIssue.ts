/**
 * Checks a five-field schedule from left to right and reports the first fault: the field's name
 * for numbers out of range, 'syntax' for what cannot be read.
 */
const fields = [
  { name: 'minute', least: 0, most: 59 },
  { name: 'hour', least: 0, most: 23 },
  { name: 'day', least: 1, most: 31 },
  { name: 'month', least: 1, most: 12 },
  { name: 'weekday', least: 0, most: 7 },
] as const

export type CronFieldIssue = (typeof fields)[number]['name'] | 'syntax'

const PART = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/

/** What a person has to correct first in a schedule of five fields. */
export function cronFieldIssue(expression: string): CronFieldIssue | undefined {
  const texts = expression.trim().split(/\s+/)
  if (texts.length !== fields.length) return 'syntax'
  for (const [index, { name, least, most }] of fields.entries()) {
    for (const part of texts[index]?.split(',') ?? []) {
      const match = PART.exec(part)
      if (!match) return 'syntax'
      // Defaults fill what the pattern left out: "5" becomes 5 to 5 with step 1, and "*" is
      // checked as the field's least value alone.
      const [start = least, end = start, step = 1] = match.slice(1).map((digits) => (digits === undefined ? undefined : Number(digits)))
      if (start < least || end > most || start > end || step < 1 || !Number.isSafeInteger(step)) return name
    }
  }
  return undefined
}
