import type { Message } from '#contract/chat/message.ts'
import { type SystemEvent, systemEventOf } from '#contract/chat/systemEvent.ts'
import { replyProgressStart } from '#contract/chat/usage.ts'
import { saidText, userQuestionPause } from '#contract/execution/question.ts'
import type { SidebarKey } from '#contract/sidebar/sidebar.ts'

import type { BrainPeer } from './rpc.ts'

/** What a list tells of a conversation, after its newest message. */
export interface ConversationSummary {
  conversationId?: string
  /** As it was written, without what a Bot said on the way to its answer; missing until there is a message. */
  preview?: string
  updatedAt?: string
  /** Why there was no reply to it. */
  failed?: string
  /** The newest message tells of something that happened, and was written for the Bot alone. */
  event?: SystemEvent['trigger']
  /** It ends with a question that the person has not answered. */
  asks?: true
}

const READERS = 4
/** A reply that has only begun says nothing yet; what it answers does. */
const NEWEST = 2

/** Reads the summaries of these conversations, a few at a time; one that fails is left out. */
export async function readSummaries(peer: BrainPeer, keys: readonly SidebarKey[]): Promise<Map<SidebarKey, ConversationSummary>> {
  const summaries = new Map<SidebarKey, ConversationSummary>()
  const left = keys.values()
  const readThem = async (): Promise<void> => {
    for (const key of left) {
      const summary = await readSummary(peer, key).catch(() => undefined)
      if (summary) summaries.set(key, summary)
    }
  }
  await Promise.all(Array.from({ length: READERS }, readThem))
  return summaries
}

async function readSummary(peer: BrainPeer, key: SidebarKey): Promise<ConversationSummary> {
  const [kind, id] = key.split(':')
  if (kind === 'group') return summaryOf(await peer.call('chat.history', { groupId: id, limit: NEWEST }))
  const [topic] = await peer.call('topics.list', { botId: id ?? '', withMessages: true, limit: 1 })
  if (!topic) return {}
  return { conversationId: topic.id, updatedAt: topic.updatedAt, ...summaryOf(await peer.call('chat.history', { botId: id, topicId: topic.id, limit: NEWEST })) }
}

function summaryOf(messages: readonly Message[]): ConversationSummary {
  const newest = messages.findLast(({ content, status }) => content !== '' || status === 'error')
  if (!newest) return {}
  const { content, status, errorCode, updatedAt } = newest
  const event = systemEventOf(newest)?.trigger
  return {
    preview: saidText(newest).slice(replyProgressStart(newest, content)),
    updatedAt,
    ...(event && { event }),
    ...(status === 'error' && { failed: errorCode ?? 'internal' }),
    ...(asks(messages.at(-1)) && { asks: true }),
  }
}

function asks(message: Message | undefined): boolean {
  const pause = message && userQuestionPause(message)
  return pause !== undefined && !pause.answer
}
