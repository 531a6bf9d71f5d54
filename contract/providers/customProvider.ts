import * as z from 'zod'

import { nameSchema } from '../common/id.ts'
import { WebUrlSchema } from '../common/url.ts'
import { CustomImageModelSchema, ImageApiSchema } from '../images/model.ts'
import { inputKinds, thinkingLevels, tokenCount } from './model.ts'
import { headers, SafeSecretSchema } from './values.ts'
import { CustomVideoApiSchema, CustomVideoModelSchema } from './videoModel.ts'

/** The protocols that a text model's endpoint may speak. */
export const ApiSchema = z.enum(['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai'])
export type Api = z.infer<typeof ApiSchema>

/** A text model of a custom provider. What it leaves out is taken from its resolved capabilities. */
export const CustomModelSchema = z.strictObject({
  id: nameSchema,
  name: nameSchema.optional(),
  contextWindow: tokenCount.optional(),
  maxTokens: tokenCount.optional(),
  input: inputKinds.optional(),
  reasoning: z.boolean().optional(),
  /** The limits were learned from the provider's refusal; a person's edit removes this mark. */
  limitsSource: z.literal('provider').optional(),
})
export type CustomModel = z.infer<typeof CustomModelSchema>

export const CustomModelCapabilitiesSchema = z.strictObject({
  contextWindow: tokenCount,
  maxTokens: tokenCount,
  input: inputKinds,
  reasoning: z.boolean(),
  thinkingLevels,
  /** The known model from which these were taken. */
  inferredFrom: z.strictObject({ provider: nameSchema, id: nameSchema }).optional(),
})
export type CustomModelCapabilities = z.infer<typeof CustomModelCapabilitiesSchema>

export const ResolvedCustomModelSchema = CustomModelSchema.extend({ capabilities: CustomModelCapabilitiesSchema })
export type ResolvedCustomModel = z.infer<typeof ResolvedCustomModelSchema>

/** What is needed to ask an endpoint which models it offers. */
export const CustomConnectionSchema = z.strictObject({
  baseUrl: WebUrlSchema,
  api: ApiSchema,
  /** In a saved provider, an absent key or absent headers keep the saved ones; empty headers remove them. */
  apiKey: SafeSecretSchema.optional(),
  headers: headers.optional(),
})
export type CustomConnection = z.infer<typeof CustomConnectionSchema>

export const CustomProviderSchema = CustomConnectionSchema.extend({
  /** Absent while the provider is new. */
  id: nameSchema.optional(),
  name: nameSchema,
  /** Switches for endpoints that deviate from their protocol. */
  compat: z.record(nameSchema, z.boolean()).optional(),
  models: z.array(CustomModelSchema).max(10_000),
  videoApi: CustomVideoApiSchema.optional(),
  videoModels: z.array(CustomVideoModelSchema).max(200).optional(),
  imageApi: ImageApiSchema.optional(),
  imageModels: z.array(CustomImageModelSchema).max(200).optional(),
})
export type CustomProvider = z.infer<typeof CustomProviderSchema>

/** A saved provider as the pages see it: its key and header values never come back out. */
export const CustomProviderInfoSchema = CustomProviderSchema.omit({ apiKey: true, headers: true }).extend({
  id: nameSchema,
  hasApiKey: z.boolean(),
  hasHeaders: z.boolean().optional(),
  /** Empty after a restart until the encrypted headers are next used. */
  headerNames: z.array(nameSchema),
})
export type CustomProviderInfo = z.infer<typeof CustomProviderInfoSchema>
