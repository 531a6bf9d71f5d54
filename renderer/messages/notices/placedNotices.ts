import type { Message } from '#contract/chat/message.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

/** A conversation's notices and where they stand among its messages. */
export interface PlacedNotices {
  all: readonly ChatNotice[]
  /** By the message that they stand before. */
  before: ReadonlyMap<string, readonly ChatNotice[]>
  /** Those after the last message. */
  tail: readonly ChatNotice[]
  /** Runs that wait for the person to do something on the desktop. */
  waitingRuns: ReadonlySet<string>
}

export const NO_NOTICES: PlacedNotices = { all: [], before: new Map(), tail: [], waitingRuns: new Set() }

/** The step that a notice tells about and stands with. */
export const stepOfNotice = (notice: ChatNotice): string | undefined =>
  notice.kind === 'agent_warning' ? notice.sandbox?.toolCallId : undefined

/** Puts each notice after the messages that were there when it came; `complete` says that the messages reach back to the beginning. */
export function placeNotices(messages: readonly Pick<Message, 'id' | 'createdAt'>[], all: readonly ChatNotice[], complete: boolean): PlacedNotices {
  const before = new Map<string, ChatNotice[]>()
  const tail: ChatNotice[] = []
  const [first] = messages
  let next = 0
  for (const notice of all) {
    if (stepOfNotice(notice) !== undefined) continue
    if (!complete && first && notice.createdAt < first.createdAt) continue
    for (let message = messages[next]; message && message.createdAt <= notice.createdAt; message = messages[next]) next += 1
    const follower = messages[next]
    if (!follower) tail.push(notice)
    else before.set(follower.id, [...(before.get(follower.id) ?? []), notice])
  }
  const waiting = all.flatMap((notice) => (notice.kind === 'computer_handoff' && notice.status === 'pending' ? [notice.runId] : []))
  return { all, before, tail, waitingRuns: new Set(waiting) }
}
