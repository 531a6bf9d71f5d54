import * as z from 'zod'

import { ThumbnailContentSchema } from '../attachments/attachment.ts'
import { base64Schema } from '../attachments/base64.ts'
import { IMAGE_LIMIT } from '../attachments/limits.ts'
import { methods } from './areas/attachments.ts'

const { 'host.attachments.image': image, 'host.attachments.pdf': pdf } = methods

/** What the hidden page that converts attachments is asked for. */
export const ConversionJobSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('image'), params: image.params }),
  z.strictObject({ kind: z.literal('pdf'), params: pdf.params }),
  z.strictObject({
    kind: z.literal('thumbnail'),
    /** `png` keeps what is transparent, where the picture stays small enough. */
    params: z.strictObject({ data: base64Schema(IMAGE_LIMIT), png: z.boolean() }),
  }),
])
export type ConversionJob = z.infer<typeof ConversionJobSchema>

export const conversionResults = { image: image.result, pdf: pdf.result, thumbnail: ThumbnailContentSchema } as const
export type ConversionResults = { [Kind in ConversionJob['kind']]: z.infer<(typeof conversionResults)[Kind]> }

export const ConversionAnswerSchema = z.union([
  z.strictObject({ ok: z.literal(true), result: z.unknown() }),
  z.strictObject({ ok: z.literal(false), reason: z.literal('password').optional() }),
])
export type ConversionAnswer = z.infer<typeof ConversionAnswerSchema>

/** The bridge of that page. */
export interface AttachmentConverter {
  request(): Promise<unknown>
  finish(answer: ConversionAnswer): void
}
