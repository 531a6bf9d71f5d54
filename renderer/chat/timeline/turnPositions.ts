/*
 * Works out, for each assistant reply that has a run, its place among its neighbours and whose
 * receipt it shows. One pass over the messages finds stretches of adjacent replies of the same
 * run, and the last reply of a stretch carries the collected tools and files. Receipts are worked
 * out separately and merged in by message id. The messages have to come oldest first, since
 * neighbours and origins are read from their order.
 */
import type { Message } from '#contract/chat/message.ts'
import { attachmentContinuationOf } from '#contract/chat/usage.ts'

import type { TurnPosition } from '../../messages/shownMessage.ts'

type Reply = Message & { runId: string }

const isReply = (message: Message | undefined): message is Reply => message?.role === 'assistant' && !!message.runId

/** Where each reply stands in its run. A run that the person added something to has several stretches of replies. */
export function turnPositions(messages: readonly Message[]): Map<string, TurnPosition> {
  const replies = messages.filter(isReply)
  const toolsOf = Map.groupBy(replies, ({ runId }) => runId)
  const origins = new Map<string, Message>()
  for (const message of messages) {
    // The first message of the person in a run is its origin; what they add to the run later
    // doesn't replace it.
    if (message.role === 'user' && message.runId && !origins.has(message.runId)) origins.set(message.runId, message)
  }
  const receipts = replyReceiptPositions(messages)
  const positions = new Map<string, TurnPosition>()
  let withFiles: Message[] = []
  messages.forEach((message, index) => {
    if (!isReply(message)) return
    // Neighbours decide, so any other message in between ends the stretch: with replies a, b, a
    // message of the person, then c, both b and c are last.
    const isOfRun = (other: Message | undefined): boolean => isReply(other) && other.runId === message.runId
    const isContinued = isOfRun(messages[index - 1])
    const isLast = !isOfRun(messages[index + 1])
    // A new list, not an emptied one, because the last reply of the stretch before still holds the
    // old one.
    if (!isContinued) withFiles = []
    if (message.attachments?.length) withFiles.push(message)
    // `tools` gathers those of the whole run, across its stretches, whereas `withFiles` covers
    // this stretch alone.
    positions.set(message.id, {
      isContinued,
      isLast,
      origin: origins.get(message.runId),
      ...receipts.get(message.id),
      tools: isLast ? toolsOf.get(message.runId)?.flatMap(({ tools = [] }) => tools) : undefined,
      withFiles: isLast ? withFiles : undefined,
    })
  })
  return positions
}

/** Whose receipt each reply shows. Files that didn't fit go on in empty replies, and the receipt follows them to the last one. */
export function replyReceiptPositions(messages: readonly Message[]): Map<string, Pick<TurnPosition, 'receiptId' | 'receiptMessage'>> {
  const byId = new Map(messages.map((message) => [message.id, message]))
  const beginnings = new Map<string, string>()
  for (const message of messages) {
    const beginning = attachmentContinuationOf(message)
    // A continuation that is refused here counts as an ordinary reply and shows its own receipt.
    if (beginning !== undefined && mayContinue(message, byId.get(beginning))) beginnings.set(message.id, beginning)
  }
  const continued = new Set(beginnings.values())
  const positions = new Map<string, Pick<TurnPosition, 'receiptId' | 'receiptMessage'>>()
  messages.forEach((message, index) => {
    if (!isReply(message)) return
    const { id, runId, conversationId } = message
    const next = messages[index + 1]
    const goesOn = isReply(next) && next.runId === runId && next.conversationId === conversationId
    const beginning = beginnings.get(id)
    // With a, then b and c that continue a: a is continued and gets null, b is followed by another
    // reply of the run and gets null, c gets a. An ordinary reply gets its own id.
    const receiptId = beginning === undefined ? (continued.has(id) ? null : id) : goesOn ? null : beginning
    positions.set(id, { receiptId, receiptMessage: receiptId === null ? undefined : byId.get(receiptId) })
  })
  return positions
}

/** A beginning that isn't loaded is taken at its word. */
function mayContinue(message: Message, beginning: Message | undefined): boolean {
  if (!beginning) return true
  const { role, runId, conversationId, botId } = beginning
  // The beginning must be a reply of the same run, conversation and Bot, and no continuation
  // itself: each part names the first reply, not the one before it.
  return (
    role === 'assistant' &&
    runId === message.runId &&
    conversationId === message.conversationId &&
    (botId ?? null) === (message.botId ?? null) &&
    attachmentContinuationOf(beginning) === undefined
  )
}
