/*
 * Shapes video models in a custom and a built-in form. Both spread the same id and optional
 * prices; the custom one adds a timeout, the built-in one prices by size. The built-in shape is
 * extended step by step into the catalogue model and the option, so a field added to it reaches
 * both.
 */
import * as z from 'zod'

import { AddedModelIdSchema } from './modelReference.ts'

export const VideoApiSchema = z.enum([
  'openai-videos',
  'gemini-veo',
  'gemini-omni',
  'kling',
  'ark-seedance',
  'agnes',
  'openrouter-videos',
])
/**
 * Made by exclusion: an entry added to the full list is allowed here too unless it is also named.
 */
export const CustomVideoApiSchema = VideoApiSchema.exclude(['gemini-omni'])

const pricePerSecond = z.number().min(0).max(100)
const priced = {
  id: AddedModelIdSchema,
  priceUsdPerSecond: pricePerSecond.optional(),
  priceUsdPerClip: z.number().min(0).max(3000).optional(),
}

export const CustomVideoModelSchema = z.strictObject({ ...priced, timeoutMinutes: z.int().min(15).max(120).optional() })
export type CustomVideoModel = z.infer<typeof CustomVideoModelSchema>

export const BuiltinVideoProviderIdSchema = z.enum(['openai', 'google', 'openrouter'])
export type BuiltinVideoProviderId = z.infer<typeof BuiltinVideoProviderIdSchema>

/**
 * The anchors make the whole key match; without them `1280x720-old` would pass as a size.
 */
const sizeKey = z.string().regex(/^(?:\d{2,4}x\d{2,4}|\d{3,4}p|4k)$/)

export const BuiltinVideoModelSchema = z.strictObject({
  ...priced,
  priceUsdPerSecondBySize: z.record(sizeKey, pricePerSecond).optional(),
})
export type BuiltinVideoModel = z.infer<typeof BuiltinVideoModelSchema>

export const BuiltinVideoCatalogModelSchema = BuiltinVideoModelSchema.extend({
  /** The prices come from a saved copy of the catalogue. */
  cachedPricing: z.literal(true).optional(),
})

export const BuiltinVideoOptionSchema = BuiltinVideoCatalogModelSchema.extend({ enabled: z.boolean() })
export type BuiltinVideoOption = z.infer<typeof BuiltinVideoOptionSchema>
