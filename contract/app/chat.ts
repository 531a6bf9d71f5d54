import * as z from 'zod'

import { AttachmentSchema, ImageContentSchema, ThumbnailContentSchema } from '../attachments/attachment.ts'
import { MAX_ATTACHMENTS } from '../attachments/limits.ts'
import { hasContent, MessageContentFields, NO_CONTENT } from '../chat/content.ts'
import { MAX_MENTIONS, MessageSchema } from '../chat/message.ts'
import { MessageQuoteSchema } from '../chat/quote.ts'
import { ChatTargetFields, INVALID_CHAT_TARGET, isChatTarget } from '../chat/route.ts'
import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { PageSchema } from '../common/page.ts'
import { ExecutionModeSchema } from '../execution/mode.ts'
import { ImageGenerationOptionsSchema } from '../images/generation.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { FolderSelectionSchema } from '../topics/folders.ts'

const history = z
  .strictObject({ ...ChatTargetFields, ...PageSchema.shape })
  .refine(isChatTarget, INVALID_CHAT_TARGET)

const newMessage = z.strictObject({
  ...ChatTargetFields,
  clientMessageId: IdSchema.optional(),
  /** Begins a topic with this message. */
  newTopic: z.literal(true).optional(),
  initialMode: ExecutionModeSchema.optional(),
  replyToMessageId: IdSchema.optional(),
  ...MessageContentFields,
  /** The folders of the new topic. */
  workplace: FolderSelectionSchema.optional(),
  /** Bots that a group's message names. */
  mentions: z.array(IdSchema).max(MAX_MENTIONS).optional(),
  imageGeneration: ImageGenerationOptionsSchema.optional(),
})
type NewMessage = z.infer<typeof newMessage>

export const ChatSendSchema = newMessage.refine(fitsItsTarget, INVALID_CHAT_TARGET).refine(hasContent, NO_CONTENT)
export type ChatSend = z.infer<typeof ChatSendSchema>

function fitsItsTarget(message: NewMessage): boolean {
  const { botId, topicId, groupId, threadId, newTopic } = message
  const inGroup = groupId !== undefined || threadId !== undefined
  if (!isChatTarget(message)) return false
  if (newTopic && (botId === undefined || topicId !== undefined || inGroup)) return false
  if ((message.initialMode !== undefined || message.workplace !== undefined) && !newTopic) return false
  if (message.mentions && (groupId === undefined || threadId !== undefined)) return false
  return !message.imageGeneration || (botId !== undefined && !inGroup)
}

const started = { botId: IdSchema, runId: IdSchema, assistantMessageId: IdSchema }

export const ChatSentSchema = z.strictObject({
  /** One for each Bot when several answer. */
  runs: z.array(z.strictObject(started)).max(MAX_MENTIONS).optional(),
  quote: MessageQuoteSchema.optional(),
  /** An answer that needed no run. */
  localReply: MessageSchema.optional(),
  userMessageId: IdSchema,
  assistantMessageId: IdSchema,
  runId: IdSchema,
  attachments: z.array(AttachmentSchema).max(MAX_ATTACHMENTS).optional(),
  conversationId: IdSchema.optional(),
  groupId: IdSchema.optional(),
  threadId: IdSchema.optional(),
})
export type ChatSent = z.infer<typeof ChatSentSchema>

const attachment = z.strictObject({ id: IdSchema })

export const AppChatMethods = {
  /** The newest messages, or those before one; oldest first. */
  'chat.history': { params: history, result: z.array(MessageSchema) },
  'chat.send': { params: ChatSendSchema, result: ChatSentSchema },
  'chat.attachment': { params: attachment, result: ImageContentSchema },
  /** Small enough to be shown at once; the full image is an answer, too. */
  'chat.attachmentPreview': { params: attachment, result: z.union([ThumbnailContentSchema, ImageContentSchema]) },
  'chat.openAttachment': { params: attachment, result: ok },
  'chat.revealAttachment': { params: z.strictObject({ id: IdSchema, messageId: IdSchema }), result: ok },
  'chat.abort': { params: z.strictObject({ runId: IdSchema }), result: ok },
} as const satisfies MethodTable
