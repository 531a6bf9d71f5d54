/*
 * Works out which bot, group and conversation something belongs to by looking them up in the
 * store. The message is asked first, then the ids that the caller gave, and for the bot at last
 * the conversation.
 */
import type { InboxOrigin } from '#contract/inbox/origin.ts'

import type { Store } from '../store.ts'

/** What is known of where something came from. */
export interface Source {
  messageId?: string | null | undefined
  botId?: string | null | undefined
  conversationId?: string | null | undefined
}

/** Names what is still there of it. */
export function inboxOrigin({ topics, bots, groups, messages }: Store, source: Source): InboxOrigin {
  const message = source.messageId ? messages.get(source.messageId) : undefined
  const topicId = message?.conversationId ?? source.conversationId
  const topic = topicId ? topics.get(topicId) : undefined
  // This id is kept even when its bot is gone; only the name is null then.
  const botId = message?.botId ?? source.botId ?? topic?.botId ?? null
  const groupId = topic?.groupId ?? null
  return {
    botId,
    botName: (botId && bots.get(botId)?.name) || null,
    groupId,
    groupName: (groupId && groups.get(groupId)?.name) || null,
    conversationId: topic?.id ?? null,
    conversationKind: topic?.kind ?? null,
    conversationTitle: topic?.title ?? null,
    messageId: message?.id ?? null,
  }
}
