/*
 * Declares the search call over conversations, Bots, groups and messages, with the trimmed shapes
 * it returns. A caller pages through messages by handing nextCursor back as cursor.
 */
import * as z from 'zod'

import { BotSchema } from '../bots/bot.ts'
import { MessageSchema } from '../chat/message.ts'
import { maxLength } from '../common/maxLength.ts'
import { GroupSchema } from '../groups/group.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { ConversationSchema } from '../topics/conversation.ts'

/**
 * Bounds the asked limit and each returned list alike, so a handler that finds more has to cut
 * before it answers.
 */
const MAX_FOUND = 200

export const SearchConversationSchema = ConversationSchema.pick({
  id: true,
  kind: true,
  botId: true,
  groupId: true,
  title: true,
  readOnly: true,
  importSource: true,
})
export type SearchConversation = z.infer<typeof SearchConversationSchema>

export const SearchMessageSchema = MessageSchema.extend({
  /** The text around the match. */
  snippet: z.string().check(maxLength(400)).optional(),
})
export type SearchMessage = z.infer<typeof SearchMessageSchema>

/**
 * Used for both topics and conversations; either may be left out, while bots and groups must be
 * sent, if only as empty lists.
 */
const conversations = z.array(SearchConversationSchema).max(MAX_FOUND).optional()

/**
 * The query is trimmed before its length is checked: "  " becomes empty and is refused, " cat "
 * counts as 3.
 */
export const SearchMethods = {
  /** Bots, groups and topics come with the first page only; `cursor` goes on to older messages. */
  'search.query': {
    params: z.strictObject({
      query: z.string().trim().min(1).check(maxLength(200)),
      limit: z.int().min(1).max(MAX_FOUND).optional(),
      cursor: z.string().min(1).check(maxLength(256)).optional(),
    }),
    result: z.strictObject({
      topics: conversations,
      /** The topics that the messages found belong to. */
      conversations,
      bots: z.array(BotSchema).max(MAX_FOUND),
      groups: z.array(GroupSchema).max(MAX_FOUND),
      messages: z.array(SearchMessageSchema).max(MAX_FOUND),
      nextCursor: z.string().check(maxLength(256)).nullable().optional(),
    }),
  },
} as const satisfies MethodTable
