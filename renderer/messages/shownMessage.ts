import type { Approval } from '#contract/approvals/approval.ts'
import type { Message } from '#contract/chat/message.ts'

import type { LiveToolStep, RunActivity } from '../activity/localActivity.ts'

/** One message as a conversation shows it. It stays the same object until something of it changes, and is then drawn again. */
export interface ShownMessage {
  message: Message
  /** Its place in its run; only replies of a run have one. */
  turn?: TurnPosition | undefined
  /** What its run does right now. */
  activity?: MessageActivity | undefined
  /** What is sent when a failed reply is tried again. */
  retry?: RetryInput | undefined
  /** Its run waits behind another one. */
  isQueued?: boolean | undefined
  /** Otherwise the conversation shows what its Bot asks for beside it. */
  showsRequests?: boolean | undefined
  /** Its run waits for the person to do something on the desktop. */
  isHandedOver?: boolean | undefined
  /** Somebody was led to it, or to one of its steps. */
  highlight?: { toolCallId?: string | undefined } | undefined
}

export interface TurnPosition {
  /** The message before is of the same run. */
  isContinued: boolean
  /** No reply of the same run follows. */
  isLast: boolean
  /** The person's message that began the run. */
  origin?: Message | undefined
  /** Whose receipt stands here; null for none. */
  receiptId?: string | null
  receiptMessage?: Message | undefined
  /** Of the whole run, with the last message only. */
  tools?: NonNullable<Message['tools']> | undefined
  /** Those with files of this message and the ones right before it, with the last one only. */
  withFiles?: readonly Message[] | undefined
}

/** The part of a Bot's live activity that belongs to one message. */
export interface MessageActivity {
  tools: readonly LiveToolStep[]
  approvals: readonly Approval[]
  runActivity?: RunActivity | undefined
}

export interface RetryInput {
  text: string
  attachmentIds: readonly string[]
}
