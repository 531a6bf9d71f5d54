/*
 * Declares the calls that archive, restore, delete and page through the plans and tasks of one
 * topic, with the event that reports a change. Every call carries the topic's scope, and a change
 * also names the version that the caller expects.
 */
import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { ExecutionScopeSchema } from './limits.ts'
import { TodoPlanSchema } from './todo.ts'

export const ArchivedPlanSchema = TodoPlanSchema.extend({ id: IdSchema, archivedAt: datetime })
export type ArchivedPlan = z.infer<typeof ArchivedPlanSchema>

/**
 * A task or a restore needs an id: archiving a plan passes without one, but archiving a task or
 * restoring a plan does not.
 */
export const ExecutionCollectionMethods = {
  /** Puts a plan or a task away, brings it back or deletes it. Without an id it is the topic's current plan. */
  'execution.collection.change': {
    params: ExecutionScopeSchema.extend({
      kind: z.enum(['plan', 'task']),
      action: z.enum(['archive', 'restore', 'delete']),
      id: IdSchema.optional(),
      expectedVersion: countSchema,
    }).refine(({ kind, action, id }) => id !== undefined || (kind === 'plan' && action !== 'restore')),
    result: ok,
  },
  /** Newest first. */
  'execution.plans.archived': {
    params: ExecutionScopeSchema.extend({ before: IdSchema.optional(), limit: z.int().min(1).max(50).optional() }),
    result: z.strictObject({ items: z.array(ArchivedPlanSchema).max(50), nextBefore: IdSchema.nullable() }),
  },
} as const satisfies MethodTable

/**
 * It carries only the scope, so a listener must ask again for what changed.
 */
export const ExecutionCollectionEvents = {
  'execution.collection.changed': ExecutionScopeSchema,
} as const satisfies EventTable
