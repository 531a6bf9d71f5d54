/*
 * Checks the options of an image request and the results kept with a reply, using strict objects
 * that refuse unknown keys. Both rest on unions told apart by one literal field: `kind` for the
 * options, `status` for each result. A batch takes either a list of prompts or one prompt with a
 * count, while a compare puts one prompt to two to four distinct models. Models are compared by
 * canonical id, so a second spelling doesn't pass as a second model.
 */
import * as z from 'zod'

import { MAX_ATTACHMENTS } from '../attachments/limits.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AgentErrorCodeSchema } from '../runs/errorCode.ts'
import { canonicalImageModelId } from './model.ts'

/** Prompts of one batch, images asked of one prompt, results of one request. */
export const MAX_IMAGE_REQUESTS = 10
/** Images that one reply may carry. */
export const MAX_GENERATED_IMAGES = MAX_IMAGE_REQUESTS * MAX_ATTACHMENTS

/**
 * Trimmed before it is measured, so a prompt of blanks alone is refused as empty.
 */
const imagePrompt = z.string().trim().min(1).check(maxLength(16_000))
const imageSelection = z.strictObject({
  provider: z.string().trim().min(1).check(maxLength(200)),
  id: z.string().trim().min(1).check(maxLength(200)),
})
/**
 * No side may start with a zero, so 0:1 and 01024x1024 are refused. A ratio's sides end at 999, a
 * size's at 99999.
 */
const imageDimensions = {
  ratio: z.string().regex(/^[1-9]\d{0,2}:[1-9]\d{0,2}$/).optional(),
  size: z.string().regex(/^[1-9]\d{0,4}x[1-9]\d{0,4}$/).optional(),
}

/** Several images in one request, or one prompt tried on several models. */
export const ImageGenerationOptionsSchema = z.discriminatedUnion('kind', [
  z
    .strictObject({
      kind: z.literal('batch'),
      ...imageDimensions,
      model: imageSelection.optional(),
      prompts: z.array(imagePrompt).min(1).max(MAX_IMAGE_REQUESTS).optional(),
      prompt: imagePrompt.optional(),
      count: z.int().min(1).max(MAX_IMAGE_REQUESTS).optional(),
    })
    .refine(({ prompts, prompt, count }) => {
      // With prompts, neither part may be there (0); without them, both must be (2). A prompt
      // without a count gives 1 and fails in either case.
      const given = [prompt, count].filter((part) => part !== undefined).length
      return prompts ? given === 0 : given === 2
    }, 'Provide prompts or both prompt and count'),
  z.strictObject({
    kind: z.literal('compare'),
    ...imageDimensions,
    prompt: imagePrompt,
    models: z
      .array(imageSelection)
      .min(2)
      .max(4)
      .refine((models) => {
        // The JSON text of the pair keeps provider and id apart whatever characters they hold;
        // plain joining could make two different pairs look alike.
        const keys = models.map(({ provider, id }) => JSON.stringify([provider, canonicalImageModelId(provider, id)]))
        return new Set(keys).size === keys.length
      }, 'Choose distinct image models'),
  }),
])
export type ImageGenerationOptions = z.infer<typeof ImageGenerationOptionsSchema>

const model = z.string().min(1).check(maxLength(200))

/** The outcome of one request in its order, kept in the reply's usage as `imageResults`. */
export const ImageGenerationResultsSchema = z.strictObject({
  kind: z.enum(['batch', 'compare']),
  items: z
    .array(
      z.discriminatedUnion('status', [
        z.strictObject({
          model,
          status: z.literal('success'),
          attachmentId: IdSchema,
          additionalAttachmentIds: z.array(IdSchema).min(1).max(MAX_ATTACHMENTS - 1).optional(),
        }),
        z.strictObject({ model, status: z.literal('failed'), reasonCode: AgentErrorCodeSchema }),
      ]),
    )
    .min(1)
    .max(MAX_IMAGE_REQUESTS),
})
export type ImageGenerationResults = z.infer<typeof ImageGenerationResultsSchema>
