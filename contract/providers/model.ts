/*
 * Describes models as the provider methods list them, with limits, inputs and prices, and names
 * the reasons why one can't answer. The three exported building blocks also serve the custom
 * providers, so a stricter rule here narrows what those accept.
 */
import * as z from 'zod'

import { nameSchema } from '../common/id.ts'
import { ThinkingLevelSchema } from './modelReference.ts'

/**
 * Zero is refused; where a limit may be unknown, the field is optional instead.
 */
export const tokenCount = z.int().positive()
export const inputKinds = z.array(z.enum(['text', 'image'])).min(1)
export const thinkingLevels = z.array(ThinkingLevelSchema).min(1)

/** Null where the price depends on the model that a routing provider picks. */
const price = z.number().nonnegative().nullable()

export const ModelInfoSchema = z.strictObject({
  provider: nameSchema,
  id: nameSchema,
  name: nameSchema,
  contextWindow: tokenCount,
  input: inputKinds,
  reasoning: z.boolean(),
  maxTokens: tokenCount.optional(),
  thinkingLevels: thinkingLevels.optional(),
  addedByUser: z.literal(true).optional(),
  cost: z.strictObject({ input: price, output: price, cacheRead: price, cacheWrite: price }),
})
export type ModelInfo = z.infer<typeof ModelInfoSchema>

/** Why a model cannot answer now. */
export const ModelHealthReasonSchema = z.enum(['no_model', 'auth_failed', 'chatgpt_plan_not_eligible', 'model_not_found'])
export type ModelHealthReason = z.infer<typeof ModelHealthReasonSchema>
