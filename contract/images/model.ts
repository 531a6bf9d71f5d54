/*
 * Describes image models in two shapes: what a person declares for a custom one, and what the list
 * of models reports. Both draw on the same modes and aspect ratios, and a declared workflow must
 * also be readable by parseComfyWorkflow. Beside the schemas stands the function that gives the id
 * by which two selections are compared.
 */
import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { COMFY_WORKFLOW_LIMIT, parseComfyWorkflow } from './comfyWorkflow.ts'

export const ImageModeSchema = z.enum(['text-to-image', 'image-to-image'])
export type ImageMode = z.infer<typeof ImageModeSchema>

export const ImageApiSchema = z.enum([
  'openai-images',
  'google-images',
  'openrouter-images',
  'codex-images',
  'seedream-images',
  'dashscope-images',
  'xai-images',
  'comfyui-images',
])
export type ImageApi = z.infer<typeof ImageApiSchema>

export const ImageAspectRatioSchema = z.enum(['1:1', '4:3', '3:4', '16:9', '9:16', '3:2', '2:3', '21:9'])

/**
 * An image must cost more than zero, while a reference image may be free. Without perReference no
 * price for references is stated.
 */
export const ImageUnitPriceSchema = z.strictObject({
  currency: z.enum(['USD', 'CNY']),
  perImage: z.number().positive(),
  perReference: z.number().nonnegative().optional(),
})
export type ImageUnitPrice = z.infer<typeof ImageUnitPriceSchema>

/**
 * The bounds alone would let the same mode through twice; the Set shrinks to one entry then, no
 * longer matches the list's length, and the list is refused.
 */
const modes = z
  .array(ImageModeSchema)
  .min(1)
  .max(2)
  .refine((list) => new Set(list).size === list.length)

/** An image model that a person declares on a provider of their own. */
export const CustomImageModelSchema = z.strictObject({
  id: z.string().trim().min(1).check(maxLength(200)),
  name: z.string().trim().min(1).check(maxLength(200)).optional(),
  size: z.string().regex(/^(?:1\.5K|[1-4]K|[1-9]\d{1,4}x[1-9]\d{1,4})$/).optional(),
  aspectRatio: ImageAspectRatioSchema.optional(),
  workflow: z
    .string()
    .max(COMFY_WORKFLOW_LIMIT, { abort: true })
    .refine((text) => parseComfyWorkflow(text) !== undefined)
    .optional(),
  modes,
})
export type CustomImageModel = z.infer<typeof CustomImageModelSchema>

/**
 * A model must put out images, so an output of text alone is refused. Modes are bounded in number
 * here but not checked for duplicates, unlike those of a declared model. workflowOutput is either
 * true or absent, so false is refused.
 */
export const ImageModelInfoSchema = z.strictObject({
  provider: z.string().min(1),
  id: z.string().min(1),
  name: z.string().min(1),
  modes: z.array(ImageModeSchema).min(1).max(2),
  output: z
    .array(z.enum(['image', 'text']))
    .min(1)
    .max(2)
    .refine((kinds) => kinds.includes('image')),
  configured: z.boolean(),
  source: z.enum(['sdk', 'official', 'custom']),
  experimental: z.boolean().optional(),
  size: z.string().check(maxLength(32)).optional(),
  aspectRatio: ImageAspectRatioSchema.optional(),
  maxReferences: z.int().positive().optional(),
  generationPrice: ImageUnitPriceSchema.optional(),
  editPrice: ImageUnitPriceSchema.optional(),
  workflowOutput: z.literal(true).optional(),
  /** The host that receives the requests: never a whole URL, which could carry credentials. */
  recipient: z.string().min(1).check(maxLength(253)),
  origin: z.string().check(maxLength(320)).optional(),
})
export type ImageModelInfo = z.infer<typeof ImageModelInfoSchema>

/**
 * The two ids differ only in 5.0 against 5-0.
 */
const RENAMED_SEEDREAM = { from: 'bytedance-seed/seedream-5.0-pro', to: 'bytedance-seed/seedream-5-0-pro' }

/** The id under which an image model is compared: one gateway lists the same model under two spellings. */
export function canonicalImageModelId(provider: string, id: string): string {
  // The dotted id becomes the hyphenated one, which itself comes back unchanged, so both end up
  // equal. The same dotted id under another provider stays as it is.
  return provider === 'openrouter' && id === RENAMED_SEEDREAM.from ? RENAMED_SEEDREAM.to : id
}
