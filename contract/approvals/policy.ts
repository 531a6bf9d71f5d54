import * as z from 'zod'

import { CategorySchema, LevelSchema } from '../permissions/category.ts'

export const RiskSchema = z.enum(['normal', 'danger'])
export type Risk = z.infer<typeof RiskSchema>

/** What is decided about; a change of memories is confirmed like an action. */
export const ApprovalCategorySchema = z.union([CategorySchema, z.literal('memory')])
export type ApprovalCategory = z.infer<typeof ApprovalCategorySchema>

export const ApprovalStatusSchema = z.enum(['pending', 'allowed', 'denied', 'auto_denied', 'cancelled', 'expired'])
export type ApprovalStatus = z.infer<typeof ApprovalStatusSchema>

export const ApprovalFinalStatusSchema = ApprovalStatusSchema.exclude(['pending'])
export type ApprovalFinalStatus = z.infer<typeof ApprovalFinalStatusSchema>

/** A fixed reason, never a path, a message or the text of a program behind. */
export const reasonCode = z.string().regex(/^[a-z0-9_]{1,64}$/)

/** One step of the explanation why an action was allowed, asked about or refused. */
export const PolicyStepSchema = z
  .strictObject({
    axis: z.enum(['category', 'level', 'boundary', 'danger', 'grant', 'connector', 'secret', 'yolo', 'intrinsic']),
    code: reasonCode,
    effect: z.enum(['allow', 'ask', 'deny', 'narrow', 'info']),
    level: LevelSchema.optional(),
    /** Where the level came from. */
    source: z.enum(['default', 'bot', 'group', 'routine']).optional(),
  })
  .refine(
    ({ axis, level, source }) => axis === 'level' || (level === undefined && source === undefined),
    'Level metadata belongs to the level axis',
  )
export type PolicyStep = z.infer<typeof PolicyStepSchema>

export const policyExplanation = z.array(PolicyStepSchema).max(200)
