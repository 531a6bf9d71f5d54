import * as z from 'zod'

import { ImageContentSchema, ThumbnailContentSchema } from '../../attachments/attachment.ts'
import { base64Schema } from '../../attachments/base64.ts'
import { FILE_LIMIT, MAX_MODEL_TEXT } from '../../attachments/limits.ts'
import { IdSchema } from '../../common/id.ts'
import { maxLength } from '../../common/maxLength.ts'
import type { MethodTable } from '../../rpc/tables.ts'

const MAX_PAGES = 10
const size = z.int().positive()

/** A file of a Bot, named by its id and one of these endings. */
const stored = (endings: string) =>
  z.strictObject({ botId: IdSchema, file: z.string().regex(new RegExp(`^[0-9a-f-]{36}\\.(?:${endings})$`)) })

export const methods = {
  /** Gives a picture that every model takes: a PNG or JPEG, and not larger than models look at. */
  'host.attachments.image': {
    params: ImageContentSchema,
    result: z.strictObject({ image: ImageContentSchema, width: size, height: size }),
  },
  /** Draws the first pages, and reads what is written on them and the next ones. */
  'host.attachments.pdf': {
    params: z.strictObject({ data: base64Schema(FILE_LIMIT), pages: size.max(MAX_PAGES) }),
    result: z.strictObject({
      images: z.array(ImageContentSchema).min(1).max(MAX_PAGES),
      totalPages: size,
      text: z.string().check(maxLength(MAX_MODEL_TEXT)),
      /** How much of the document's text that is. */
      textPercent: z.number().min(0).max(100),
    }),
  },
  'host.attachments.thumbnail': { params: stored('[a-z0-9]+'), result: ThumbnailContentSchema },
  /** Of a screenshot of desktop control. */
  'host.attachments.stepThumbnail': { params: stored('jpg|png|webp'), result: ThumbnailContentSchema },
  /** Of one side of a changed picture. */
  'host.attachments.changeThumbnail': { params: stored('png|jpg|gif|webp|bmp|ico|tiff|avif|heic'), result: ThumbnailContentSchema },
  'host.attachments.open': { params: stored('[a-z0-9]+'), result: z.null() },
} as const satisfies MethodTable
