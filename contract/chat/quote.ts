import * as z from 'zod'

import { attachmentName } from '../attachments/attachment.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_GENERATED_IMAGES } from '../images/generation.ts'

/** A message as a later one quotes it, kept with that one in case the original goes. */
export const MessageQuoteSchema = z.strictObject({
  messageId: IdSchema,
  role: z.enum(['user', 'assistant', 'error']),
  /** The Bot that wrote it, and its name at that time. */
  botId: IdSchema.nullable(),
  sender: z.string().check(maxLength(200)).optional(),
  content: z.string().check(maxLength(2000)),
  attachments: z
    .array(z.strictObject({ kind: z.enum(['image', 'file']), name: attachmentName }))
    .max(MAX_GENERATED_IMAGES)
    .optional(),
})
export type MessageQuote = z.infer<typeof MessageQuoteSchema>
