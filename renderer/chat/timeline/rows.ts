import type { Approval } from '#contract/approvals/approval.ts'
import type { Message } from '#contract/chat/message.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import type { LocalActivityState } from '../../activity/localActivity.ts'
import type { PlacedNotices } from '../../messages/notices/placedNotices.ts'
import type { MessageActivity, ShownMessage, TurnPosition } from '../../messages/shownMessage.ts'
import { keepAlike } from './alike.ts'
import { groupActivity } from './groupActivity.ts'
import { retryInputs } from './retryInputs.ts'
import { turnPositions } from './turnPositions.ts'

/** How far back the messages go: all of them are there, or more can be read. */
export type Beginning = 'complete' | 'more' | 'reading' | 'failed'

export interface MessageRow extends ShownMessage {
  kind: 'message'
  id: string
  previousAt?: string | undefined
  /** It is the newest one. */
  isLast: boolean
  /** What stands over the first one. As a row of its own it would part the ones below it from their neighbours. */
  beginning?: Beginning | undefined
  onMore?: (() => void) | undefined
  /** Those that stand before it. */
  notices?: readonly ChatNotice[] | undefined
}

/** What happened since the last message. */
export interface EndRow {
  kind: 'end'
  id: 'end'
  notices: readonly ChatNotice[]
}

/** What a member of a group asked for. */
export interface RequestRow {
  kind: 'request'
  id: string
  request: Approval
}

export type TimelineRow = MessageRow | RequestRow | EndRow

export interface TimelineContent {
  messages: readonly Message[]
  beginning: Beginning
  /** Reads what came before. */
  onMore?: (() => void) | undefined
  /** Runs that wait behind another one. */
  isQueued: (runId: string) => boolean
  notices: PlacedNotices
  /** What each Bot does right now. */
  activity: readonly LocalActivityState[]
  /** Of a group, what its members asked for, oldest first. Without them each stands with its step. */
  requests?: readonly Approval[] | undefined
  /** To whom the person was led. */
  highlight?: { messageId: string; toolCallId?: string | undefined } | undefined
}

/** Makes the rows of one conversation. One in which nothing changed stays the same object, so that only the others are drawn. */
export function createRows(): (content: TimelineContent) => readonly TimelineRow[] {
  let turns = new Map<string, TurnPosition>()
  let activities = new Map<string, MessageActivity>()
  let rows = new Map<string, TimelineRow>()
  return (content) => {
    turns = keepAlike(turns, turnPositions(content.messages))
    activities = keepAlike(activities, groupActivity(content.activity))
    rows = keepAlike(rows, new Map(rowsOf(content, turns, activities).map((row) => [row.id, row])))
    return [...rows.values()]
  }
}

function rowsOf(
  { messages, beginning, onMore, isQueued, notices, requests, highlight }: TimelineContent,
  turns: ReadonlyMap<string, TurnPosition>,
  activities: ReadonlyMap<string, MessageActivity>,
): TimelineRow[] {
  const retries = retryInputs(messages)
  const rows: TimelineRow[] = []
  const waiting = [...(requests ?? [])]
  const addRequests = (before?: string): void => {
    for (let [request] = waiting; request && (before === undefined || request.createdAt < before); [request] = waiting) {
      rows.push({ kind: 'request', id: `approval:${request.id}`, request })
      waiting.shift()
    }
  }
  messages.forEach((message, index) => {
    const { id, role, status } = message
    if (message.imported && !message.content && !message.attachments?.length) return
    addRequests(message.createdAt)
    rows.push({
      kind: 'message',
      id,
      message,
      previousAt: messages[index - 1]?.createdAt,
      isLast: index === messages.length - 1,
      beginning: index === 0 ? beginning : undefined,
      onMore: index === 0 ? onMore : undefined,
      notices: notices.before.get(id),
      turn: turns.get(id),
      activity: activities.get(id),
      retry: retries.get(id),
      isQueued: role === 'assistant' && status === 'streaming' && message.runId !== null && isQueued(message.runId),
      showsRequests: requests === undefined,
      isHandedOver: message.runId !== null && notices.waitingRuns.has(message.runId),
      highlight: highlight?.messageId === id ? highlight : undefined,
    })
  })
  addRequests()
  if (notices.tail.length > 0) rows.push({ kind: 'end', id: 'end', notices: notices.tail })
  return rows
}
