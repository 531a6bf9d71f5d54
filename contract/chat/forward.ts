import * as z from 'zod'

import { attachmentName } from '../attachments/attachment.ts'
import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { NewGroupSchema } from '../groups/group.ts'
import type { MethodTable } from '../rpc/tables.ts'
import type { Message } from './message.ts'
import { recordedFact } from './usage.ts'

/** So many messages go out together. */
export const MAX_FORWARDED = 50

/** Of what is written for whoever goes on with the work. */
export const MAX_HANDOFF = 8000

const name = z.string().check(maxLength(200))

/** Messages of one conversation as they are kept with the one that hands them on. */
export const MessageForwardSchema = z.strictObject({
  source: z.strictObject({ chat: name, topic: name.optional() }),
  messageCount: countSchema,
  messages: z
    .array(
      z.strictObject({
        role: z.enum(['user', 'assistant', 'error']),
        sender: name,
        at: datetime,
        text: z.string(),
        attachments: z.array(z.strictObject({ name: attachmentName })),
        quoted: z.strictObject({ sender: name.optional(), text: z.string() }).optional(),
      }),
    )
    .max(MAX_FORWARDED),
  /** What the receiver needs to go on with the work. */
  summary: z.string().optional(),
  /** Some of it was too much. */
  truncated: z.boolean().optional(),
  note: z.string().optional(),
})
export type MessageForward = z.infer<typeof MessageForwardSchema>

export const messageForward = (message: Pick<Message, 'usage'>): MessageForward | undefined =>
  MessageForwardSchema.safeParse(recordedFact(message, 'forward')).data

const source = z.strictObject({ conversationId: IdSchema, messageIds: z.array(IdSchema).min(1).max(MAX_FORWARDED) })

export const TransferReceiptSchema = z.strictObject({
  requestId: IdSchema,
  state: z.enum(['pending', 'done', 'failed']),
  /** Where they went. */
  botId: IdSchema.optional(),
  groupId: IdSchema.optional(),
  conversationId: IdSchema.optional(),
})
export type TransferReceipt = z.infer<typeof TransferReceiptSchema>

const destination = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('bot'), botId: IdSchema }),
  z.strictObject({ kind: z.literal('group'), groupId: IdSchema, topicId: IdSchema }),
  /** One that begins with the messages. */
  z.strictObject({ kind: z.literal('newGroup'), ...NewGroupSchema.pick({ name: true, botIds: true }).shape, coordinatorBotId: IdSchema }),
])
export type TransferDestination = z.infer<typeof destination>

export const TransferMethods = {
  /** What would be handed on; the hash names just this. */
  'messages.selection': {
    params: source,
    result: z.strictObject({ hash: DigestSchema, count: countSchema, previewForward: MessageForwardSchema, attachmentCount: countSchema }),
  },
  /** What somebody needs to know who goes on with the work. */
  'messages.handoff': {
    params: source.extend({ language: z.enum(['zh', 'en']) }),
    result: z.strictObject({
      text: z.string().min(1).check(maxLength(MAX_HANDOFF)),
      /** Some of the messages were too long to be read whole. */
      limited: z.boolean(),
      sourceCount: countSchema,
    }),
    timeoutMs: 95_000,
  },
  /** The same request hands them on once, however often it is made. */
  'messages.transfer': {
    params: source.extend({
      requestId: IdSchema,
      selectionHash: DigestSchema,
      destination,
      note: z.string().trim().min(1).check(maxLength(4000)).optional(),
      handoffSummary: z.string().trim().min(1).check(maxLength(MAX_HANDOFF)).optional(),
    }),
    result: TransferReceiptSchema,
    timeoutMs: 95_000,
  },
  /** For a caller that never got its answer; null when nothing of it arrived. */
  'messages.transferStatus': { params: z.strictObject({ requestId: IdSchema }), result: TransferReceiptSchema.nullable() },
} as const satisfies MethodTable
