import type { Message } from '#contract/chat/message.ts'
import type { ProviderFailure } from '#contract/chat/usage.ts'
import type { ToolCallEvents } from '#contract/tools/events.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import type { TokenUsage } from '#platform/models/stream.ts'
import type * as z from 'zod'

import type { Doing } from './doing.ts'

export type RunEnd = { readonly stopReason: string; readonly model: ModelPreference } & (
  | { readonly status: 'done'; readonly tokens?: TokenUsage }
  | { readonly status: 'error' | 'aborted'; readonly code: AgentErrorCode; readonly provider?: ProviderFailure | undefined }
)

type ToolEvent = z.input<(typeof ToolCallEvents)['chat.tool']>
/** What is told of a tool call; the outlet knows where it belongs. */
export type ToolNews = Omit<ToolEvent, 'botId' | 'conversationId' | 'groupId' | 'threadId' | 'runId' | 'messageId'>

export interface RunState {
  readonly compacting?: true
  readonly reconnecting?: { readonly attempt: number; readonly maxAttempts: number }
}

/** Where all that a run says and does goes. */
export interface Outlet {
  /** The message that keeps the reply now, if one does. */
  readonly messageId: string | undefined
  /** The reply so far. */
  readonly text: string
  /** The run is stored; this comes before all else. */
  open(): void
  /** The run works. */
  running(state?: RunState): void
  doing(doing: Doing): void
  write(text: string): void
  /** What is written next is a new part. */
  endPart(): void
  tool(news: ToolNews): void
  /** Shows a new or changed message. */
  show(message: Message): void
  /** What is written next answers this message. */
  answer(messageId: string): void
  /** Stores the end of the reply, in the transaction that stores the run's. */
  store(end: RunEnd): void
  /** Tells the end, which is stored unless a `failure` says why not. */
  close(end: RunEnd, failure?: AgentErrorCode): void
}

/** For a run that nobody watches: its caller reads the text at the end. */
export function silentOutlet(): Outlet {
  let text = ''
  const ignore = (): void => {}
  return {
    messageId: undefined,
    get text() {
      return text
    },
    write: (piece) => {
      text += piece
    },
    open: ignore, running: ignore, doing: ignore, endPart: ignore, tool: ignore, show: ignore, answer: ignore, store: ignore, close: ignore,
  }
}
