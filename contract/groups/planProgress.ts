import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { costUsd } from '../execution/limits.ts'
import { ReportVerdictSchema } from '../receipts/delivery.ts'
import { GROUP_PLAN_MAX_STEPS, stepKey } from './plan.ts'
import { GroupWorkflowRunStatusSchema, GroupWorkflowStepStatusSchema } from './workflow.ts'

/** Why a started plan ended. */
export const GroupPlanStopReasonSchema = z.string().regex(/^[a-z_]{1,40}$/).nullable()

const stepCount = z.int().min(0).max(GROUP_PLAN_MAX_STEPS)
const checkCount = z.int().min(0).max(2 * GROUP_PLAN_MAX_STEPS)

export const GroupPlanStepProgressSchema = z.strictObject({
  stepId: stepKey,
  /** The run that carries the step out. */
  executionRunId: IdSchema.nullable().optional(),
  status: GroupWorkflowStepStatusSchema,
  /** 0 is the first. */
  attempt: countSchema,
  verdict: ReportVerdictSchema.optional(),
  /** How a failing verdict was settled, and by which step. */
  verdictResolution: z.strictObject({ kind: z.enum(['repaired', 'skipped', 'accepted']), stepId: stepKey }).optional(),
  /** "own" is a working copy; with "shared" the step takes turns in the group's folder. */
  workspace: z.enum(['own', 'merging', 'merged', 'conflict', 'shared']).optional(),
  conflictFiles: z.array(z.string().check(maxLength(500))).max(20).optional(),
  /** The group's pause stopped it; it runs again when the group goes on. */
  paused: z.literal(true).optional(),
})
export type GroupPlanStepProgress = z.infer<typeof GroupPlanStepProgressSchema>

/** The person is asked how a plan goes on that can't mend itself any further. */
export const GroupPlanChoiceSchema = z.strictObject({
  kind: z.enum(['replan_limit', 'fix_skipped']),
  stepIds: z.array(stepKey).max(GROUP_PLAN_MAX_STEPS),
})
export type GroupPlanChoice = z.infer<typeof GroupPlanChoiceSchema>

export const GroupPlanProgressSchema = z.strictObject({
  workflowRunId: IdSchema,
  status: GroupWorkflowRunStatusSchema,
  stoppedReason: GroupPlanStopReasonSchema,
  deliveryReview: z
    .strictObject({
      status: z.enum(['pending', 'unavailable', 'covered', 'partial']),
      covered: checkCount,
      uncovered: checkCount,
      /** The step that was added for what had been left out. */
      supplementStepId: stepKey.optional(),
    })
    .optional(),
  steps: z.array(GroupPlanStepProgressSchema).max(GROUP_PLAN_MAX_STEPS),
  /** Those that passed or were skipped. */
  passed: stepCount,
  total: stepCount,
  choice: GroupPlanChoiceSchema.optional(),
  /** Null when nobody knows. */
  costUsd: z.number().nonnegative().nullable(),
  /** Requests of models whose cost is still to come. */
  pendingCostRequests: countSchema.optional(),
  budgetUsd: costUsd.nullable(),
})
export type GroupPlanProgress = z.infer<typeof GroupPlanProgressSchema>
