import * as z from 'zod'

import { IdSchema } from '../common/id.ts'

/** Where an event of a chat belongs: each reader compares the ones it knows. */
export const ChatRouteFields = {
  botId: IdSchema.optional(),
  conversationId: IdSchema.optional(),
  groupId: IdSchema.optional(),
  threadId: IdSchema.optional(),
}

/** How a caller names the chat that it reads or writes. */
export const ChatTargetFields = {
  botId: IdSchema.optional(),
  topicId: IdSchema.optional(),
  groupId: IdSchema.optional(),
  threadId: IdSchema.optional(),
}

const target = z.strictObject(ChatTargetFields)
export type ChatTarget = z.infer<typeof target>

/** Either a Bot's chat, or a group's with or without the thread of one of its tasks. */
export function isChatTarget({ botId, groupId, threadId }: ChatTarget): boolean {
  return botId === undefined ? groupId !== undefined : groupId === undefined && threadId === undefined
}

export const INVALID_CHAT_TARGET = 'Invalid chat target'

export const ChatTargetSchema = target.refine(isChatTarget, INVALID_CHAT_TARGET)
