import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

export const ThinkingLevelSchema = z.enum(['off', 'low', 'medium', 'high'])
export type ThinkingLevel = z.infer<typeof ThinkingLevelSchema>

/** A saved choice of a model. */
export const ModelPreferenceSchema = z.strictObject({
  provider: z.string().trim().min(1).check(maxLength(200)),
  id: z.string().trim().min(1).check(maxLength(200)),
})
export type ModelPreference = z.infer<typeof ModelPreferenceSchema>

/** The model of one topic or task in place of the Bot's own. */
export const ModelOverrideSchema = z.strictObject({
  provider: z.string().min(1).check(maxLength(200)),
  id: z.string().min(1).check(maxLength(200)),
  thinkingLevel: ThinkingLevelSchema.optional(),
})
export type ModelOverride = z.infer<typeof ModelOverrideSchema>

export const DefaultModelSchema = z.strictObject({
  provider: z.string().min(1),
  id: z.string().min(1),
  /** The level in effect, brought into line with what the model supports. */
  thinkingLevel: ThinkingLevelSchema,
  /** The person's own choice; null is the automatic default. */
  thinkingPreference: ThinkingLevelSchema.nullable().optional(),
})
export type DefaultModel = z.infer<typeof DefaultModelSchema>

/** A model id that a person enters by hand. */
export const AddedModelIdSchema = z
  .string()
  .trim()
  .check(maxLength(200))
  .regex(/^[A-Za-z0-9][A-Za-z0-9@._:/+-]*$/)
