import * as z from 'zod'

import { CanonicalTimeSchema } from '../common/time.ts'
import { TimezoneSchema } from '../common/timezone.ts'

/** A moment on a wall clock. When the clocks change, it can come twice or never. */
export const OnceTimeInputSchema = z.strictObject({
  localTime: z.string().regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d{1,3})?)?$/),
  timezone: TimezoneSchema,
  disambiguation: z.enum(['earlier', 'later']).optional(),
})
export type OnceTimeInput = z.infer<typeof OnceTimeInputSchema>

export const OnceTimeResultSchema = z.strictObject({
  status: z.enum(['resolved', 'ambiguous', 'nonexistent', 'invalid']),
  /** Null when there is no such moment, or more than one. */
  at: CanonicalTimeSchema.nullable(),
  /** The earlier one first. */
  candidates: z.array(z.strictObject({ at: CanonicalTimeSchema, offsetMinutes: z.number() })).max(2),
})
export type OnceTimeResult = z.infer<typeof OnceTimeResultSchema>
