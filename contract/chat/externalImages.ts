import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'

/** Why an image on the web was not loaded. */
const failureSchema = z.enum(['denied', 'network', 'not_image', 'too_large'])
export type ExternalImageFailure = z.infer<typeof failureSchema>

export const EXTERNAL_IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const

/** An image that a message shows by its address. */
const image = { botId: IdSchema, messageId: IdSchema, url: z.url().check(maxLength(8192)) }

export const ExternalImageMethods = {
  /** Whether the image may be loaded; this fetches nothing. */
  'chat.externalImageStatus': { params: z.strictObject(image), result: z.strictObject({ allowed: z.boolean() }) },
  'chat.loadExternalImage': {
    params: z.strictObject({
      ...image,
      requestId: IdSchema,
      /** The person asked for just this image. */
      confirmed: z.literal(true),
    }),
    result: z.union([
      z.strictObject({
        status: z.literal('loaded'),
        image: z.strictObject({ mimeType: z.enum(EXTERNAL_IMAGE_TYPES), data: z.base64() }),
      }),
      z.strictObject({ status: failureSchema }),
    ]),
  },
  /** Nobody waits for the image any longer. */
  'chat.cancelExternalImage': { params: z.strictObject({ requestId: IdSchema }), result: ok },
} as const satisfies MethodTable
