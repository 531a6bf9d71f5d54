/*
 * Schemas for the summary of routines that a tray shows, and the far-future time that stands for a
 * pause without an end. Such a pause travels in the same field as a timed one, so readers tell
 * them apart with the check at the end.
 */
import * as z from 'zod'

import { countSchema as count, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { CanonicalTimeSchema } from '../common/time.ts'

const name = z.string().min(1).check(maxLength(40))

export const RoutineCountsSchema = z.strictObject({
  enabled: count,
  /** Paused because the person was away. */
  awayPaused: count,
  scheduled: count,
  running: count,
  waiting: count,
})

export const RoutineNextSchema = z.strictObject({ routineId: IdSchema, name, at: CanonicalTimeSchema, conversationId: IdSchema })

/** What the tray shows of the routines. */
export const TrayUpdateSchema = z.strictObject({
  next: RoutineNextSchema.nullable(),
  counts: RoutineCountsSchema,
  running: z.array(z.strictObject({
    /** Null for a trial run. */
    routineId: IdSchema.nullable(),
    routineRunId: IdSchema,
    runId: IdSchema,
    status: z.enum(['running', 'waiting']),
    botId: IdSchema,
    name,
    conversationId: IdSchema.nullable(),
  })).max(20),
  pausedUntil: CanonicalTimeSchema.nullable(),
})
export type TrayUpdate = z.infer<typeof TrayUpdateSchema>

/** A pause until the person resumes. */
export const INDEFINITE_PAUSE_UNTIL = '9999-12-31T23:59:59.999Z'

export function isIndefinitePause(until: string | null | undefined): boolean {
  // Null, undefined and an empty string give false. Text that is no date gives a year of NaN,
  // which also compares false. Any year from 9000 on counts, not just the exact constant.
  return Boolean(until) && new Date(until ?? '').getUTCFullYear() >= 9000
}
