/*
 * Checks a provider offer on its way from another application to the person who decides on it. The
 * intent carries the request with its optional key; the preview repeats the same offer fields but
 * says only whether there is a key, and adds the Bots to choose from. Both share the refused
 * branch, which holds at most a name.
 */
import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { ApiSchema } from './customProvider.ts'
import { parseProviderImportEndpoint } from './endpoint.ts'
import { SafeSecretSchema } from './values.ts'

/**
 * Refuses instead of trimming: outer spaces, control characters and invisible format characters
 * such as a zero-width space all fail.
 */
const label = (limit: number) =>
  z
    .string()
    .min(1)
    .check(maxLength(limit))
    .refine((text) => text === text.trim() && !/[\p{Cc}\p{Cf}]/u.test(text))

const modelId = z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._:/@+~-]{0,199}$/)

/**
 * Spread into request and preview alike, so a field added here appears in both. The address is
 * checked here without the protocol, which a single field can't see; the request's last refine
 * checks them together and refuses, for example, a path ending in "/v1beta" for
 * anthropic-messages. The scope's 204 characters are "bot:" plus 200.
 */
const offer = {
  /** The application that offers the provider. */
  name: label(120),
  baseUrl: z
    .string()
    .check(maxLength(2048))
    .refine((text) => parseProviderImportEndpoint(text) !== undefined),
  api: ApiSchema.exclude(['openai-responses']),
  model: modelId,
  /** Where to apply the offer: everywhere, or "bot:" and the name of one Bot. */
  scope: z.union([z.literal('default'), label(204).refine((text) => /^bot:\S/.test(text))]),
}

/** A model provider that another application on this computer offers through a link. */
export const ProviderImportRequestSchema = z
  .strictObject({
    ...offer,
    models: z.array(modelId).min(1).max(100),
    key: SafeSecretSchema.refine((text) => text.length <= 4096 && !/\p{Cc}/u.test(text)).optional(),
  })
  .refine(({ models, model }) => models.includes(model))
  .refine(({ baseUrl, api }) => parseProviderImportEndpoint(baseUrl, api) !== undefined)
export type ProviderImportRequest = z.infer<typeof ProviderImportRequestSchema>

const refused = z.strictObject({ status: z.literal('refused'), name: offer.name.optional() })

export const ProviderImportIntentSchema = z.discriminatedUnion('status', [
  z.strictObject({ status: z.literal('review'), request: ProviderImportRequestSchema }),
  refused,
])
export type ProviderImportIntent = z.infer<typeof ProviderImportIntentSchema>

const avatarPart = z.string().check(maxLength(200))

/** The offer as the review shows it: never with its key. */
export const ProviderImportPreviewSchema = z.discriminatedUnion('status', [
  z.strictObject({
    status: z.literal('review'),
    ...offer,
    id: IdSchema,
    hasKey: z.boolean(),
    bots: z
      .array(
        z.strictObject({
          id: IdSchema,
          name: z.string().min(1).check(maxLength(200)),
          avatarShape: avatarPart,
          avatarColor: avatarPart,
          avatarEyes: avatarPart,
        }),
      )
      .max(500),
    initiallySelected: z.array(IdSchema).max(500),
  }),
  refused,
])
export type ProviderImportPreview = z.infer<typeof ProviderImportPreviewSchema>
