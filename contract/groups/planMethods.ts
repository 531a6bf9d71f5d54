import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { workKey } from '../skills/delivery.ts'
import { GroupPlanTemplateDocumentSchema } from './executionPlan.ts'
import { GroupPlanCardSchema } from './planCard.ts'
import { GroupPlanProgressSchema } from './planProgress.ts'

const group = { groupId: IdSchema }
const started = { ...group, workflowRunId: IdSchema }
const confirmed = z.literal(true)

export const GroupPlanDecisionSchema = z.enum(['start', 'start_relaxed', 'modify', 'check'])
export type GroupPlanDecision = z.infer<typeof GroupPlanDecisionSchema>

export const GroupPlanAnswerSchema = z.enum(['continue', 'accept', 'stop', 'new_plan'])
export type GroupPlanAnswer = z.infer<typeof GroupPlanAnswerSchema>

export const GroupPlanMethods = {
  /** The plan of the group's current topic that counts now. */
  'groups.plan.current': { params: z.strictObject(group), result: z.strictObject({ messageId: IdSchema, card: GroupPlanCardSchema }).nullable() },
  /** Follows a plan that another one replaced to the one that runs now. */
  'groups.plan.progress': { params: z.strictObject(started), result: GroupPlanProgressSchema },
  /** A plan that has ended stays as it is. */
  'groups.plan.stop': { params: z.strictObject({ ...started, confirmed }), result: GroupPlanProgressSchema },
  'groups.plan.choose': {
    params: z.strictObject({ ...started, choice: GroupPlanAnswerSchema, confirmed }),
    /** The goal is what the person may ask for anew. */
    result: GroupPlanProgressSchema.extend({ newPlanGoal: z.string().check(maxLength(8000)).optional() }),
  },
  'groups.plan.template': { params: z.strictObject(started), result: z.strictObject({ document: GroupPlanTemplateDocumentSchema }) },
  'groups.plan.resolve': {
    params: z.strictObject({ ...group, messageId: IdSchema, decision: GroupPlanDecisionSchema }),
    result: GroupPlanCardSchema,
    timeoutMs: 35_000,
  },
} as const satisfies MethodTable

const GroupWorkflowResolveSchema = z.strictObject({
  ...started,
  stepId: workKey,
  action: z.enum(['retry', 'skip', 'reassign', 'accept']),
  /** The member that takes over. */
  ownerBotId: IdSchema.optional(),
  confirmed,
})
export type GroupWorkflowResolve = z.infer<typeof GroupWorkflowResolveSchema>

export const GroupWorkflowMethods = {
  /** Decides a step that waits for the person. */
  'groups.workflow.resolve': { params: GroupWorkflowResolveSchema, result: ok, timeoutMs: 30_000 },
} as const satisfies MethodTable

export const GroupPlanEvents = {
  'groups.plan.changed': z
    .strictObject({ ...group, conversationId: IdSchema, messageId: IdSchema, card: GroupPlanCardSchema, updatedAt: datetime })
    .refine(({ groupId, card }) => groupId === card.groupId, 'Plan of another group'),
} as const satisfies EventTable
