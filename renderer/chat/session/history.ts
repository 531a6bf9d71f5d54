import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'

import { keepRecords } from '../../base/stores/unchanged.ts'

/**
 * The messages of a conversation with its newest ones as they were just read. `isWhole`: there are none before these. What stayed
 * the same stays the same object.
 */
export function withNewest(known: readonly Message[], newest: readonly Message[], isWhole: boolean): readonly Message[] {
  const ids = new Set(newest.map(({ id }) => id))
  const first = known.findIndex(({ id }) => ids.has(id))
  const older = isWhole || first < 0 ? [] : known.slice(0, first)
  const byId = new Map(known.map((message) => [message.id, message]))
  return keepRecords(known, [...older, ...newest.map((message) => furtherOf(byId.get(message.id), message))], ({ id }) => id)
}

/** A message as the brain has it now; of a reply that is being written the page may be further. */
export function furtherOf(known: Message | undefined, read: Message): Message {
  const isLive = read.status === 'streaming' && known?.status === 'streaming' && known.content.startsWith(read.content)
  return isLive ? preserveLiveReply(read, known) : read
}

/** A reply with the next piece of its text. What came before a new part was only said on the way. */
export function appendReplyDelta(message: Message, { text, newReply }: { text: string; newReply?: boolean | undefined }): Message {
  const { content } = message
  const usage = newReply ? { ...recordedFacts(message), progressTextStart: content.length } : message.usage
  return { ...message, content: content + text, usage }
}

/** The record that takes a live reply's place, with the text that the page has of it. */
function preserveLiveReply(record: Message, live: Message): Message {
  const { progressTextStart } = recordedFacts(live)
  const usage = typeof progressTextStart === 'number' ? { ...recordedFacts(record), progressTextStart } : record.usage
  return { ...record, content: live.content, usage }
}
