import * as z from 'zod'

/** A moment in UTC, as `Date.prototype.toISOString` writes it. */
export const datetime = z.iso.datetime()

/** A moment that a person or a calendar gave with the local offset. */
export const datetimeWithOffset = z.iso.datetime({ offset: true })

export const date = z.iso.date()

/** Written in the one form that sorts as text. */
export const CanonicalTimeSchema = z.string().refine(isCanonical, 'Canonical UTC milliseconds required')

function isCanonical(text: string): boolean {
  const time = new Date(text)
  return text.length === 24 && !Number.isNaN(time.getTime()) && time.toISOString() === text
}
