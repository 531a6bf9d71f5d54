import * as z from 'zod'

import { AttachmentSchema } from '../attachments/attachment.ts'
import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

/** The person's message from which a conversation begins anew. */
const source = z.strictObject({ botId: IdSchema, conversationId: IdSchema, messageId: IdSchema })

export const RetryReceiptSchema = z.strictObject({
  requestId: IdSchema,
  state: z.enum(['running', 'done', 'failed']),
  /** The new topic, as soon as all is there. */
  conversationId: IdSchema.optional(),
})
export type RetryReceipt = z.infer<typeof RetryReceiptSchema>

export const ConversationRetryMethods = {
  /** What would happen; the hash names just this. */
  'chat.retryPreview': {
    params: source,
    result: z.strictObject({ hash: DigestSchema, restoreFiles: z.boolean(), fileCount: countSchema }),
  },
  /** Begins a topic with what was said before the message, and puts back the files changed since. One request does it once. */
  'chat.retryFromMessage': {
    params: source.extend({ requestId: IdSchema, hash: DigestSchema, confirmed: z.literal(true) }),
    result: RetryReceiptSchema,
    timeoutMs: 185_000,
  },
  'chat.retryStatus': { params: source.extend({ requestId: IdSchema }), result: RetryReceiptSchema },
  /** The message that such a topic is to go on with, until something was sent there. */
  'chat.retryDraft': {
    params: z.strictObject({ botId: IdSchema, conversationId: IdSchema }),
    result: z.strictObject({ text: z.string(), attachments: z.array(AttachmentSchema) }).nullable(),
  },
} as const satisfies MethodTable
