import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { CanonicalTimeSchema } from '../common/time.ts'
import { RoutinePreauthInputSchema } from './preauthorization.ts'
import { RoutineTriggerReportSchema } from './triggerReport.ts'

export const RoutineRunStatusSchema = z.enum([
  'scheduled',
  'running',
  'waiting',
  'done',
  'failed',
  'cancelled',
  'timeout',
  /** Its time passed while it could not run, and the person decides. */
  'missed',
  'skipped_overlap',
  'skipped_missed',
])
export type RoutineRunStatus = z.infer<typeof RoutineRunStatusSchema>

const id = IdSchema.nullable()
const time = CanonicalTimeSchema.nullable()

/** A run of a routine, as pages see it. */
export const RoutineRunViewSchema = z.strictObject({
  id: IdSchema,
  /** Null for a trial. */
  routineId: id,
  botId: IdSchema,
  triggerId: id,
  reason: RoutineTriggerReportSchema.shape.reason,
  scheduledFor: CanonicalTimeSchema,
  queuedAt: time,
  queueExpiresAt: time,
  /** Of active time; waiting doesn't count. */
  maxDurationMin: z.int().min(5).max(120),
  startedAt: time,
  finishedAt: time,
  status: RoutineRunStatusSchema,
  runId: id,
  conversationId: id,
  triggerMessageId: id,
  errorCode: z.string().check(maxLength(100)).nullable(),
  summary: z.string().check(maxLength(2000)).nullable(),
  /** Why the person should look at the result. */
  attentionReason: z.string().min(1).check(maxLength(200)).nullable().optional(),
  resumeOf: id.optional(),
  occurrenceId: id.optional(),
  periodKey: z.string().min(1).check(maxLength(40)).nullable().optional(),
  allowedOps: z.array(RoutinePreauthInputSchema).max(200),
  activeMs: countSchema,
  waitingMs: countSchema,
  activeSince: time,
  waitingSince: time,
  waitExpiresAt: time,
  createdAt: CanonicalTimeSchema,
})
export type RoutineRunView = z.infer<typeof RoutineRunViewSchema>
