import type { Message } from '#contract/chat/message.ts'
import type { ExecutionMode } from '#contract/execution/mode.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'
import type { Topic } from '#contract/topics/methods.ts'

/** Which conversation with a Bot: a given topic, a new one that has no message yet, or else the Bot's current one. */
export interface ChatTarget {
  botId: string
  topicId?: string | undefined
  draftId?: string | undefined
}

/** What a screen can show of a conversation. */
export interface ChatSnapshot {
  /** The topic's id, as soon as it is known. A topic that begins with its first message has none before that. */
  conversationId?: string | undefined
  /** What is known about the topic; null for one that can only be read. */
  topic?: Topic | null | undefined
  /** The run that answers at the moment. */
  runId?: string | undefined
  /** Oldest first. */
  messages: readonly Message[]
  /** There are older messages than these. */
  hasMore: boolean
  loading: boolean
  loadingMore: boolean
  /** The messages are the brain's. */
  historyReady: boolean
  /** The last read of them failed. */
  historyError: boolean
  /** A message of the person is on its way. */
  pending: boolean
  /** Which one did not arrive, as far as this page knows, and why. */
  requestError?: { messageId: string; code: string } | undefined
  stopping: boolean
  stopError: boolean
  /** With which folders a new topic begins, and whether its Bot only plans. */
  beginning: { workplace: FolderSelection; mode: ExecutionMode }
}

export const newChat: ChatSnapshot = {
  messages: [],
  hasMore: false,
  loading: true,
  loadingMore: false,
  historyReady: false,
  historyError: false,
  pending: false,
  stopping: false,
  stopError: false,
  beginning: { workplace: { primary: 'home', readonly: [] }, mode: 'execute' },
}
