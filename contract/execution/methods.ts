/*
 * Declares the calls that read and change a topic's execution settings and to-do plan, and those
 * that answer or dismiss a question. Settings and plans are written with an expected version and
 * come back whole, in the same form that their change events carry.
 */
import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { ExecutionLimitsSchema, ExecutionScopeSchema, ExecutionSettingsSchema } from './limits.ts'
import { ExecutionModeSchema } from './mode.ts'
import { UserQuestionReplySchema } from './question.ts'
import { TodoPlanSchema, TodoUpdateSchema } from './todo.ts'

/**
 * Spreading the shape puts the update's fields beside the scope. The check for duplicate item ids
 * belongs to the `items` field, so it still applies here.
 */
export const ExecutionMethods = {
  'execution.get': { params: ExecutionScopeSchema, result: ExecutionSettingsSchema },
  'execution.set': {
    params: ExecutionScopeSchema.extend({
      expectedVersion: countSchema,
      mode: ExecutionModeSchema,
      /** As they were when left out. */
      limits: ExecutionLimitsSchema.optional(),
    }),
    result: ExecutionSettingsSchema,
  },
  'execution.todo.get': { params: ExecutionScopeSchema, result: TodoPlanSchema },
  'execution.todo.set': { params: ExecutionScopeSchema.extend(TodoUpdateSchema.shape), result: TodoPlanSchema },
  'execution.question.answer': { params: z.strictObject({ messageId: IdSchema, reply: UserQuestionReplySchema }), result: ok },
  'execution.question.dismiss': { params: z.strictObject({ messageId: IdSchema }), result: ok },
} as const satisfies MethodTable

export const ExecutionEvents = {
  'execution.changed': ExecutionSettingsSchema,
  'execution.todo.changed': TodoPlanSchema,
  'execution.question.answered': z.strictObject({ botId: IdSchema, conversationIds: z.array(IdSchema).min(1).max(2) }),
} as const satisfies EventTable
