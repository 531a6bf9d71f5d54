import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { hasContent, MessageContentFields, NO_CONTENT } from './content.ts'
import { MessageSchema, type Message } from './message.ts'
import { recordedFact } from './usage.ts'

/** Work that is under way takes a message at its next step, or when it would otherwise be done. */
export const ChatAdditionModeSchema = z.enum(['steer', 'followUp'])
export type ChatAdditionMode = z.infer<typeof ChatAdditionModeSchema>

export const ChatAdditionSchema = z.strictObject({
  requestId: IdSchema,
  mode: ChatAdditionModeSchema,
  /** "unsent": the run ended before it took the message, which no model has seen. */
  state: z.enum(['queued', 'received', 'processed', 'interrupted', 'unsent']),
})
export type ChatAddition = z.infer<typeof ChatAdditionSchema>

/** What became of a message that was added to a run. */
export const chatAddition = (message: Pick<Message, 'usage'>): ChatAddition | undefined =>
  ChatAdditionSchema.safeParse(recordedFact(message, 'chatAddition')).data

/** The message that a reply answers. */
export const chatReplyTo = (message: Pick<Message, 'usage'>): string | undefined =>
  IdSchema.safeParse(recordedFact(message, 'chatReplyTo')).data

/** The added message, as the run that took it knows it. */
export const ChatAdditionReceiptSchema = MessageSchema.refine(
  (message) => message.role === 'user' && message.runId !== null && chatAddition(message)?.requestId === message.id,
)

export const ChatAdditionStatusSchema = z
  .strictObject({ state: z.enum(['preparing', 'absent', 'accepted']), message: ChatAdditionReceiptSchema.nullable() })
  .refine(({ state, message }) => (state === 'accepted') === (message !== null))

const addition = z.strictObject({ botId: IdSchema, topicId: IdSchema, requestId: IdSchema })

export const ChatAppendSchema = addition
  .extend({ runId: IdSchema, mode: ChatAdditionModeSchema, ...MessageContentFields })
  .refine(hasContent, NO_CONTENT)
export type ChatAppend = z.infer<typeof ChatAppendSchema>

export const ChatAdditionMethods = {
  /** Adds a message to a run that is under way. */
  'chat.append': { params: ChatAppendSchema, result: ChatAdditionReceiptSchema },
  'chat.appendMode': { params: addition.extend({ mode: ChatAdditionModeSchema }), result: ChatAdditionReceiptSchema },
  /** For a caller that never got its answer. */
  'chat.appendStatus': { params: addition, result: ChatAdditionStatusSchema },
} as const satisfies MethodTable
