import * as z from 'zod'

import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ExecutionScopeSchema } from './limits.ts'
import { UserQuestionSchema } from './question.ts'

export const TodoItemSchema = z.strictObject({
  id: z
    .string()
    .trim()
    .min(1)
    .check(maxLength(100))
    .regex(/^[^\p{Cc}\p{Cf}]*$/u),
  title: z.string().trim().min(1).check(maxLength(500)),
  status: z.enum(['pending', 'in_progress', 'done', 'cancelled']),
})
export type TodoItem = z.infer<typeof TodoItemSchema>

export const TodoItemsSchema = z
  .array(TodoItemSchema)
  .max(50)
  .refine((items) => new Set(items.map(({ id }) => id)).size === items.length, 'Duplicate todo item id')

const content = { goal: z.string().trim().check(maxLength(2000)), items: TodoItemsSchema }

/** What a Bot has set out to do in a topic. */
export const TodoPlanSchema = ExecutionScopeSchema.extend({
  ...content,
  /** The tool call that first set the plan. */
  source: z.strictObject({ runId: IdSchema, messageId: IdSchema, toolCallId: nameSchema }).nullable().optional(),
  version: countSchema,
  updatedAt: datetime.nullable(),
})
export type TodoPlan = z.infer<typeof TodoPlanSchema>

export const TodoUpdateSchema = z.strictObject({
  /** The version that the writer last saw. */
  expectedVersion: countSchema,
  ...content,
})
export type TodoUpdate = z.infer<typeof TodoUpdateSchema>

const pauseReason = z.enum(['blocked', 'needs_user', 'review', 'checkpoint', 'waiting_tasks', 'awaiting_reply'])

/** Why a Bot stops and waits; only when it needs the person it may ask a question. */
export const TodoPauseSchema = z
  .strictObject({
    reason: pauseReason,
    summary: z.string().trim().min(1).check(maxLength(500)),
    question: UserQuestionSchema.optional(),
  })
  .refine(({ reason, question }) => !question || reason === 'needs_user', {
    error: 'todo_pause_question_reason',
    path: ['question'],
  })
export type TodoPause = z.infer<typeof TodoPauseSchema>

/** The step on which a run stopped moving. */
export const ExecutionStallSchema = z.strictObject({
  reason: z.enum(['no_progress', 'round_limit']),
  index: z.int().min(1).max(50),
  title: z.string().check(maxLength(250)),
})
export type ExecutionStall = z.infer<typeof ExecutionStallSchema>
