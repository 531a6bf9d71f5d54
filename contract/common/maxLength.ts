import * as z from 'zod'

const checks = new Map<number, z.core.$ZodCheck<string>>()

/**
 * The most that a text may have, in the units of its own length, as wherever texts are cut and stored. The library's own limit
 * counts an emoji once that takes two of them.
 */
export function maxLength(maximum: number): z.core.$ZodCheck<string> {
  const known = checks.get(maximum)
  if (known) return known
  const check = z.check<string>(({ value, issues }) => {
    if (value.length > maximum) issues.push({ code: 'too_big', origin: 'string', maximum, inclusive: true, input: value })
  })
  checks.set(maximum, check)
  return check
}
