import type { Message } from '#contract/chat/message.ts'

/** Which conversation with a Bot: a given topic, a new one that has no message yet, or else the Bot's current one. */
export interface ChatTarget {
  botId: string
  topicId?: string | undefined
  draftId?: string | undefined
}

/** What a screen can show of a conversation. */
export interface ChatSnapshot {
  /** The topic, as soon as it is known. */
  conversationId?: string | undefined
  /** The run that answers at the moment. */
  runId?: string | undefined
  /** Oldest first. */
  messages: readonly Message[]
  /** There are older messages than these. */
  hasMore: boolean
  loading: boolean
  /** The messages are the brain's. */
  historyReady: boolean
  historyError: boolean
  /** A message of the person is on its way. */
  pending: boolean
  /** Which one did not arrive, as far as this page knows, and why. */
  requestError?: { messageId: string; code: string } | undefined
}

export const newChat: ChatSnapshot = {
  messages: [],
  hasMore: false,
  loading: true,
  historyReady: false,
  historyError: false,
  pending: false,
}
