import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { ImageModelInfoSchema, ImageModeSchema } from './model.ts'

const modelName = z.string().min(1).check(maxLength(200))

export const ImageModelPageSchema = z
  .strictObject({
    /** Asks for one model, wherever it stands in the list. */
    selected: z.strictObject({ provider: modelName, id: modelName }),
    availableOnly: z.boolean(),
    mode: ImageModeSchema,
    /** The provider and id of the previous page's last model, as the JSON text of a pair. */
    before: z.string().min(1).check(maxLength(1000)),
    limit: z.int().min(1).max(200),
  })
  .partial()
export type ImageModelPage = z.infer<typeof ImageModelPageSchema>

export const ImageModelMethods = {
  'models.images': { params: ImageModelPageSchema, result: z.array(ImageModelInfoSchema).max(200) },
} as const satisfies MethodTable
