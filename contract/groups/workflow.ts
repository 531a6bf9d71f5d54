import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { workKey } from '../skills/delivery.ts'

export const GroupWorkflowRunStatusSchema = z.enum(['running', 'waiting', 'passed', 'failed', 'cancelled'])
export type GroupWorkflowRunStatus = z.infer<typeof GroupWorkflowRunStatusSchema>

export const GroupWorkflowStepStatusSchema = z.enum([
  'waiting',
  'ready',
  'running',
  'passed',
  'failed',
  'blocked',
  'skipped',
])
export type GroupWorkflowStepStatus = z.infer<typeof GroupWorkflowStepStatusSchema>

/** Why a step waits for the person, where it wasn't its member's run that failed: that has a code of its own. */
export const WorkflowBlockReasonSchema = z.enum([
  /** Its files still don't pass their checks after all repairs. */
  'delivery_failed',
  /** The folder with its files can't be reached. */
  'delivery_unavailable',
  /** What it changed in its working copy contradicts what others did. */
  'merge_conflict',
  /** What it had to read outgrew its context. */
  'context_full',
  /** A permission was asked for, and nobody answered in time. */
  'approval',
  /** Its member can't go on without the person. */
  'needs_user',
  'user_stopped',
  /** Its member has left the group. */
  'unknown_member',
])
export type WorkflowBlockReason = z.infer<typeof WorkflowBlockReasonSchema>

const title = z.string().min(1).check(maxLength(200))

/** A step that waits for the person, kept in the coordinator's message as `groupWorkflowDecision`. */
export const GroupWorkflowDecisionSchema = z.strictObject({
  groupId: IdSchema,
  workflowRunId: IdSchema,
  stepId: workKey,
  title,
  ownerBotId: IdSchema,
  attempt: countSchema,
  state: z.enum(['pending', 'resolved']),
  confirmationRequired: z.boolean().optional(),
  /** The executions whose manual checks are all confirmed at once, at the end. */
  reviewSteps: z
    .array(
      z.strictObject({
        stepId: workKey,
        title,
        taskId: IdSchema,
        executionRunId: IdSchema,
        attempt: countSchema,
        checks: z.array(z.string().check(maxLength(300))).max(20),
      }),
    )
    .min(1)
    .max(20)
    .optional(),
  reasonCode: z.string().min(1).check(maxLength(100)).optional(),
  resolution: z.enum(['retry', 'skip', 'reassign', 'accept']).optional(),
  reassignedTo: z.string().min(1).check(maxLength(200)).optional(),
  note: z.string().check(maxLength(500)).optional(),
  /** What the stopped run was reading when its context was full. */
  reading: z.string().check(maxLength(300)).optional(),
})
export type GroupWorkflowDecision = z.infer<typeof GroupWorkflowDecisionSchema>

/** How a plan ended within its cycle, kept in a message as `groupPlanConclusion`. */
export const GroupPlanConclusionSchema = z.strictObject({
  workflowRunId: IdSchema,
  cycleId: IdSchema,
  outcome: z.enum(['completed', 'incomplete']),
})
export type GroupPlanConclusion = z.infer<typeof GroupPlanConclusionSchema>
