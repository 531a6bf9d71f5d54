import * as z from 'zod'

import { maxLength } from './maxLength.ts'

/** A zone by its name, such as "Europe/Berlin"; a fixed offset would miss the changes of the clocks. */
export const TimezoneSchema = z.string().min(1).check(maxLength(100)).refine(isKnown, 'Invalid IANA timezone')

function isKnown(name: string): boolean {
  if (/^[+-]/.test(name)) return false
  try {
    new Intl.DateTimeFormat('en', { timeZone: name })
    return true
  } catch {
    return false
  }
}
