import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { SKILL_CONTRACT_MAX_CHARS, SkillContractSchema } from '../skills/contract.ts'
import { SkillDocumentBaseSchema } from '../skills/document.ts'

/** What a workflow run of a group carries out: a saved workflow, or a plan that was made in its topic. */
export const GroupExecutionPlanSchema = z.strictObject({
  source: z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('contract'), skillId: IdSchema, version: z.int().positive().nullable() }),
    z.strictObject({ kind: z.literal('dynamic'), planId: IdSchema, originRunId: IdSchema }),
  ]),
  name: z.string().trim().min(1).check(maxLength(200)),
  contract: SkillContractSchema.refine(({ steps }) => steps !== undefined && steps.length > 0, 'Plan steps required'),
  /** The same for every step. */
  inputs: z
    .array(z.strictObject({ name: z.string().min(1).check(maxLength(200)), kind: z.enum(['folder', 'file', 'text']), value: z.string().check(maxLength(16_000)) }))
    .max(12)
    .default([]),
})
export type GroupExecutionPlan = z.infer<typeof GroupExecutionPlanSchema>

/** A plan that came to its end, kept in the message that reports it as `groupPlanDone`. */
export const GroupPlanDoneSchema = z.strictObject({ workflowRunId: IdSchema })
export type GroupPlanDone = z.infer<typeof GroupPlanDoneSchema>

/** A finished plan as the draft of a workflow that the group can use again. */
export const GroupPlanTemplateDocumentSchema = SkillDocumentBaseSchema.extend({
  contract: SkillContractSchema.refine((contract) => JSON.stringify(contract).length <= SKILL_CONTRACT_MAX_CHARS, 'Contract too large'),
})
export type GroupPlanTemplateDocument = z.infer<typeof GroupPlanTemplateDocumentSchema>
