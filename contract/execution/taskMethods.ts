/*
 * Declares the calls that list, inspect, message and cancel a topic's tasks and read its budget,
 * with the events for changes to both. Lists and histories share one form of paging: a page's
 * `nextBefore` has the type that the next request takes as `before`. Calls on a single task name
 * it together with its topic.
 */
import * as z from 'zod'

import { MessageSchema } from '../chat/message.ts'
import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { BudgetSnapshotSchema, ExecutionScopeSchema } from './limits.ts'
import { ExecutionCheckpointSchema, TaskSummarySchema } from './task.ts'

/**
 * Bounds both the requested limit and the returned lists, so that a full page always fits its
 * result schema.
 */
const MAX_PAGE = 50
/**
 * A plain object rather than a schema, so that it can be spread into one set of params and passed
 * to `extend` in another.
 */
const page = { before: IdSchema.optional(), limit: z.int().min(1).max(MAX_PAGE).optional() }

export const TaskPageSchema = z.strictObject({
  items: z.array(TaskSummarySchema).max(MAX_PAGE),
  /** Null at the end. */
  nextBefore: IdSchema.nullable(),
})
export type TaskPage = z.infer<typeof TaskPageSchema>

/**
 * The budget belongs to the root run, so its figures can include the use of sibling tasks.
 */
export const TaskDetailSchema = z.strictObject({
  task: TaskSummarySchema,
  budget: BudgetSnapshotSchema,
  checkpoint: ExecutionCheckpointSchema.nullable(),
})
export type TaskDetail = z.infer<typeof TaskDetailSchema>

export const TaskMessageReceiptSchema = z.strictObject({
  task: TaskSummarySchema,
  /** The task has not got the message when it is deferred or the task is stopping. */
  delivery: z.enum(['queued', 'delivered', 'deferred', 'stopping']),
})
export type TaskMessageReceipt = z.infer<typeof TaskMessageReceiptSchema>

const scopedTask = ExecutionScopeSchema.extend({ taskId: IdSchema })

/**
 * A message is trimmed before its length is checked, so one of only spaces is refused.
 */
export const TaskExecutionMethods = {
  /** Of the topic, or of one of its runs; null when nothing was used. */
  'execution.budget.get': { params: ExecutionScopeSchema.extend({ runId: IdSchema.optional() }), result: BudgetSnapshotSchema.nullable() },
  'execution.tasks.list': { params: ExecutionScopeSchema.extend({ archived: z.boolean().optional(), ...page }), result: TaskPageSchema },
  'execution.tasks.get': { params: scopedTask, result: TaskDetailSchema },
  'execution.tasks.history': {
    params: scopedTask.extend(page),
    result: z.strictObject({ messages: z.array(MessageSchema).max(MAX_PAGE), nextBefore: IdSchema.nullable() }),
  },
  'execution.tasks.message': {
    params: scopedTask.extend({ requestId: IdSchema, message: z.string().trim().min(1).check(maxLength(8000)) }),
    result: TaskMessageReceiptSchema,
  },
  'execution.tasks.cancel': { params: scopedTask, result: ok },
} as const satisfies MethodTable

/**
 * A budget event names no topic; a listener has to match it by `rootRunId`.
 */
export const TaskExecutionEvents = {
  'execution.task.changed': TaskSummarySchema,
  'execution.budget.changed': BudgetSnapshotSchema,
} as const satisfies EventTable
