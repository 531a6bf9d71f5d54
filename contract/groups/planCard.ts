import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { costUsd } from '../execution/limits.ts'
import { DeliverablePathSchema } from '../skills/delivery.ts'
import { GROUP_PLAN_MAX_STEPS, GroupPlanSchema, plainLine, stepKey } from './plan.ts'
import { PlanRelaxationsSchema } from './relaxation.ts'

const folder = AbsolutePathSchema.check(maxLength(4096))

/** Where a plan delivers, chosen once before the person confirms it. */
export const PlanDeliverySchema = z.strictObject({
  workspaceRoot: folder,
  folder,
  /** Paths that were rewritten to lie in the folder. */
  rewrites: z
    .array(z.strictObject({ stepId: stepKey, deliverableId: stepKey, from: plainLine(4096), to: DeliverablePathSchema }))
    .max(200),
})

/** How the coordinator answers trouble with one step. */
export const GroupPlanDispositionSchema = z.strictObject({
  action: z.enum(['rewrite_step', 'reassign_member', 'split_step', 'relax_check']),
  stepId: stepKey,
  reason: plainLine(300).regex(/^[^\p{Cc}\p{Cf}]*$/u),
  checkId: stepKey.optional(),
})

/** Why a confirmed plan did not start. */
export const GroupPlanStartFailureSchema = z.strictObject({
  code: z.string().regex(/^[a-z_]{1,100}$/),
  /** The input that did not meet the plan's needs. */
  input: z
    .strictObject({
      name: z.string().check(maxLength(200)),
      required: z.boolean().optional(),
      expected: z.string().check(maxLength(4096)),
      found: z.array(z.string().check(maxLength(4096))).max(6),
    })
    .optional(),
  message: z.strictObject({ zh: z.string().check(maxLength(1000)), en: z.string().check(maxLength(1000)) }),
})
export type GroupPlanStartFailure = z.infer<typeof GroupPlanStartFailureSchema>

const MAX_PATH_CHARACTERS = 16_000

/** The finished work that a plan verifies. */
export const GroupVerificationSchema = z.strictObject({
  sourceRunId: IdSchema,
  authorBotId: IdSchema,
  workflowRunId: IdSchema.optional(),
  sources: z
    .array(z.strictObject({ stepId: z.string().min(1).check(maxLength(100)), runId: IdSchema, authorBotId: IdSchema }))
    .min(1)
    .max(20)
    .optional(),
  workspaceRoot: folder,
  workspaceRevision: countSchema,
  target: z.string().min(1).check(maxLength(200)),
  revision: countSchema.optional(),
  files: z
    .array(z.string().min(1).check(maxLength(4096)))
    .min(1)
    .max(500)
    .refine((paths) => paths.reduce((sum, path) => sum + path.length, 0) <= MAX_PATH_CHARACTERS),
  /** There were more files. */
  truncated: z.boolean(),
})
export type GroupVerification = z.infer<typeof GroupVerificationSchema>

/** A plan as it waits for the person and then runs, kept in its message's usage as `groupPlan`. */
export const GroupPlanCardSchema = z.strictObject({
  schemaVersion: z.literal(1),
  verification: GroupVerificationSchema.optional(),
  delivery: PlanDeliverySchema.optional(),
  /** Also the id of the workflow run that carries the plan out. */
  id: IdSchema,
  groupId: IdSchema,
  originRunId: IdSchema,
  cycleId: IdSchema,
  /** The run whose budget the plan spends; a replacement keeps it. */
  budgetRootRunId: IdSchema,
  replacesWorkflowRunId: IdSchema.optional(),
  relaxations: PlanRelaxationsSchema.optional(),
  disposition: GroupPlanDispositionSchema.optional(),
  /** Dependencies that were left out since nothing was read from them. */
  droppedDependencies: z
    .int()
    .min(0)
    .max(GROUP_PLAN_MAX_STEPS * (GROUP_PLAN_MAX_STEPS - 1))
    .optional(),
  status: z.enum(['pending', 'ready', 'starting', 'started', 'modify']),
  startFailure: GroupPlanStartFailureSchema.optional(),
  confirmedByUser: z.boolean().default(false),
  plan: GroupPlanSchema,
  owners: z
    .array(z.strictObject({ stepId: stepKey, botId: IdSchema }))
    .min(1)
    .max(GROUP_PLAN_MAX_STEPS),
  budgetUsd: costUsd.nullable(),
})
export type GroupPlanCard = z.infer<typeof GroupPlanCardSchema>

/** How a cycle of a group stands with its plans; "waiting" while the person decides about the limit. */
export const GroupPlanAttemptsSchema = z.strictObject({
  cycleId: IdSchema,
  status: z.enum(['active', 'waiting', 'resolved']),
  /** The card that tells of the limit. */
  messageId: IdSchema.nullable(),
})
export type GroupPlanAttempts = z.infer<typeof GroupPlanAttemptsSchema>
