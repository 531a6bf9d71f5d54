import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { base64Schema } from './base64.ts'
import { FILE_MIMES, fileMime, IMAGE_MIMES } from './fileTypes.ts'
import { FILE_LIMIT, IMAGE_LIMIT, THUMBNAIL_BYTES } from './limits.ts'

const FORBIDDEN_IN_NAMES = /[/\\\p{Cc}\p{Cf}]/u

export const attachmentName = z
  .string()
  .refine(
    (name) => name.length >= 1 && name.length <= 255 && name !== '.' && name !== '..' && !FORBIDDEN_IN_NAMES.test(name),
    'Invalid attachment name',
  )

export const ImageContentSchema = z.strictObject({
  type: z.literal('image'),
  data: base64Schema(IMAGE_LIMIT),
  mimeType: z.enum(IMAGE_MIMES),
})
export type ImageContent = z.infer<typeof ImageContentSchema>

export const ThumbnailContentSchema = z.strictObject({
  type: z.literal('image'),
  data: base64Schema(THUMBNAIL_BYTES),
  mimeType: z.enum(['image/jpeg', 'image/png']),
})
export type ThumbnailContent = z.infer<typeof ThumbnailContentSchema>

/** An attachment as a person sends it. */
export const AttachmentInputSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('image'),
    name: attachmentName,
    mimeType: z.enum(IMAGE_MIMES),
    data: base64Schema(IMAGE_LIMIT),
  }),
  z
    .strictObject({
      kind: z.literal('file'),
      name: attachmentName,
      mimeType: z.enum(FILE_MIMES),
      data: base64Schema(FILE_LIMIT, { allowEmpty: true }),
    })
    .refine(({ name, mimeType }) => fileMime(name) === mimeType, 'Unsupported file'),
])
export type AttachmentInput = z.infer<typeof AttachmentInputSchema>

/** A stored attachment as the pages see it; where its bytes lie stays with the store. */
export const AttachmentSchema = z.strictObject({
  id: IdSchema,
  kind: z.enum(['image', 'file']),
  name: attachmentName,
  mimeType: z.string().min(1),
  size: z.int().min(0).max(FILE_LIMIT),
  width: z.int().positive().optional(),
  height: z.int().positive().optional(),
  /** The extracted text was cut before it reached the model; `sentPercent` tells how much of it did. */
  truncated: z.boolean().optional(),
  sentPercent: z.number().min(0).max(100).optional(),
})
export type Attachment = z.infer<typeof AttachmentSchema>
