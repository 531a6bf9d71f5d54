import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ExecutionModeSchema } from './mode.ts'

export const MAX_COST_USD = 10_000
export const costUsd = z.number().positive().max(MAX_COST_USD)

/** What one run and all the tasks that it starts may use together. */
export const ExecutionLimitsSchema = z.strictObject({
  activeSeconds: z.int().min(30).max(86_400),
  toolCalls: z.int().min(1).max(10_000),
  modelRequests: z.int().min(1).max(1000),
  childTasks: z.int().min(0).max(100),
  childConcurrency: z.int().min(1).max(8),
  childDepth: z.int().min(0).max(4),
  tokens: z.int().min(1000).max(100_000_000),
  /** Null is no cap. */
  costUsd: costUsd.nullable(),
})
export type ExecutionLimits = z.infer<typeof ExecutionLimitsSchema>

/** Enough for hours of work, and an end to work that has lost its way. */
export const DEFAULT_EXECUTION_LIMITS: ExecutionLimits = Object.freeze({
  activeSeconds: 7_200,
  toolCalls: 1_000,
  modelRequests: 300,
  childTasks: 20,
  childConcurrency: 3,
  childDepth: 2,
  tokens: 20_000_000,
  costUsd: 10,
})

export const ExecutionScopeSchema = z.strictObject({ botId: IdSchema, conversationId: IdSchema })
export type ExecutionScope = z.infer<typeof ExecutionScopeSchema>

export const ExecutionSettingsSchema = ExecutionScopeSchema.extend({
  mode: ExecutionModeSchema,
  limits: ExecutionLimitsSchema,
  /** Rises with every change; a writer names the one that it saw. */
  version: countSchema,
  updatedAt: datetime.nullable(),
})
export type ExecutionSettings = z.infer<typeof ExecutionSettingsSchema>

/** How often the person may raise the cost cap of one root run. */
export const BUDGET_RAISES_MAX = 3

const measured = z.number().nonnegative()

/** What one root run and its tasks have used. */
export const BudgetSnapshotSchema = z.strictObject({
  rootRunId: IdSchema,
  limits: ExecutionLimitsSchema,
  activeMillis: measured,
  tools: countSchema,
  requests: countSchema,
  childTasks: countSchema,
  activeChildren: countSchema,
  maxDepth: countSchema,
  observedTokens: measured,
  knownCostUsd: measured,
  unknownUsageRequests: countSchema,
  /** Requests without a known price, never counted as free. */
  unknownCostRequests: countSchema,
  exhaustedReason: z.string().check(maxLength(100)).nullable(),
  version: countSchema,
  /** Each raise adds half of the cap that the root began with. */
  costRaises: z.strictObject({ count: z.int().min(1).max(BUDGET_RAISES_MAX), baseUsd: costUsd }).optional(),
})
export type BudgetSnapshot = z.infer<typeof BudgetSnapshotSchema>
