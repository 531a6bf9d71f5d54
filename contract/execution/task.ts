import * as z from 'zod'

import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ExecutionScopeSchema } from './limits.ts'

/** The first three are live; an interrupted task can be resumed. */
export const TaskStatusSchema = z.enum(['queued', 'running', 'stopping', 'done', 'error', 'aborted', 'interrupted'])
export type TaskStatus = z.infer<typeof TaskStatusSchema>

/** Work that a running Bot gave to a run of its own. */
export const TaskSummarySchema = ExecutionScopeSchema.extend({
  id: IdSchema,
  parentTaskId: IdSchema.nullable(),
  /** The run whose budget the task spends. */
  rootRunId: IdSchema,
  parentRunId: IdSchema,
  sourceToolCallId: nameSchema.nullable().optional(),
  runId: IdSchema.nullable(),
  title: z.string().min(1).check(maxLength(200)),
  status: TaskStatusSchema,
  version: countSchema,
  createdAt: datetime,
  updatedAt: datetime,
  result: z.string().check(maxLength(16_000)).nullable(),
  resultTruncated: z.boolean(),
  /** The person has to check what the interrupted task may have done before it is resumed. */
  needsVerification: z.boolean(),
  archivedAt: datetime.nullable().optional(),
  deletedAt: datetime.nullable().optional(),
})
export type TaskSummary = z.infer<typeof TaskSummarySchema>

/** The last tool step of a task's run. */
export const ExecutionCheckpointSchema = z.strictObject({
  runId: IdSchema,
  toolCallId: z.string().check(maxLength(300)).nullable(),
  tool: z.string().check(maxLength(100)).nullable(),
  phase: z.enum(['idle', 'dispatch', 'settled', 'interrupted']),
  outcome: z.enum(['done', 'error', 'unknown']).nullable(),
  /** The step may have changed something outside. */
  sideEffectsPossible: z.boolean(),
  summary: z.string().check(maxLength(8000)),
  updatedAt: datetime,
})
export type ExecutionCheckpoint = z.infer<typeof ExecutionCheckpointSchema>
