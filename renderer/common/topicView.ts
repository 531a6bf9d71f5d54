import type { ChatView } from '../base/navigation.ts'
import type { BrainPeer } from '../base/rpc.ts'

const PAGE = 200
const MAX_PAGES = 50

export interface TopicTarget {
  botId: string
  topicId: string
  messageId?: string | undefined
}

/** Makes a topic the Bot's current one and tells how to show it; fails when the Bot has no such topic or message. */
export async function topicView(peer: BrainPeer, { botId, topicId, messageId }: TopicTarget, signal: AbortSignal): Promise<ChatView> {
  const topic = { botId, topicId }
  if (!(await peer.call('topics.metadata', topic, { signal }))) throw new Error('Topic target unavailable')
  if (messageId !== undefined && !(await hasMessage(peer, topic, messageId, signal))) throw new Error('Message target unavailable')
  await peer.call('topics.switch', topic, { signal })
  return { name: 'chat', ...topic, focus: messageId === undefined ? undefined : { messageId } }
}

/** Looks from the newest message back. */
async function hasMessage(peer: BrainPeer, topic: { botId: string; topicId: string }, messageId: string, signal: AbortSignal): Promise<boolean> {
  let before: string | undefined
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const messages = await peer.call('chat.history', { ...topic, before, limit: PAGE }, { signal })
    if (messages.some(({ id }) => id === messageId)) return true
    if (messages.length < PAGE) return false
    before = messages[0]?.id
  }
  return false
}
