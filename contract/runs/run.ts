import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'

/** "waiting" runs have started and wait for something; the last three are final. */
export const RunStatusSchema = z.enum(['queued', 'running', 'waiting', 'stopping', 'done', 'error', 'aborted'])
export type RunStatus = z.infer<typeof RunStatusSchema>

/** The stop reason of a run whose process ended under it: it may go on only when the person asks. */
export const RUN_INTERRUPTED = 'interrupted'

export const RunSchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema,
  groupId: IdSchema.nullable(),
  kind: z.enum(['chat', 'routine', 'wake', 'subtask']),
  status: RunStatusSchema,
  /** The reply. */
  messageId: IdSchema.nullable(),
  /** The person's message that the run answers. */
  userMessageId: IdSchema.nullable(),
  taskId: IdSchema.nullable(),
  /** The group's cycle of work that the run belongs to. */
  cycleId: IdSchema.nullable(),
  /** Started by the system, not by a message of the person. */
  automatic: z.boolean(),
  parentRunId: IdSchema.nullable(),
  afterRunId: IdSchema.nullable(),
  ancestry: z.json(),
  triggerKey: z.string().nullable(),
  sessionFile: z.string().nullable(),
  stopReason: z.string().nullable(),
  errorCode: z.string().nullable(),
  createdAt: datetime,
  startedAt: datetime.nullable(),
  finishedAt: datetime.nullable(),
})
export type Run = z.infer<typeof RunSchema>

/** What first stopped a run, as its event log keeps it. */
export const RunStopCauseSchema = z.strictObject({
  code: z.enum(['user_stopped', 'cancelled', 'restart', 'shutdown', 'budget_exhausted']),
})
export type RunStopCause = z.infer<typeof RunStopCauseSchema>
