import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import type { MessageQuote } from '#contract/chat/quote.ts'
import { ExtensionHost } from '#platform/agent/extension.ts'
import { runAgent, type AgentResult, type AgentRun } from '#platform/agent/run.ts'
import type { Session } from '#platform/agent/session.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { untilAborted } from '#platform/base/wait.ts'
import type { ImagePart, TextPart, UserMessage } from '#platform/models/message.ts'

import type { Brain } from '../brain.ts'
import { services as networkOf } from '../services/network/index.ts'
import { compaction } from './compaction.ts'
import { noteDate, promptSections } from './prompt.ts'
import { quotedText } from './quote.ts'
import { resolveModel, type ModelChoice, type RunModel } from './runModel.ts'
import type { Sessions } from './sessions.ts'

export interface Task {
  readonly bot: Bot
  readonly model: ModelChoice
  readonly question: Message
  /** The topic has no other message yet. */
  readonly startsTopic: boolean
  readonly quote: MessageQuote | undefined
  /** What the model reads of the attachments. */
  readonly files: readonly (TextPart | ImagePart)[]
}

export interface Listener extends Required<Pick<AgentRun, 'onPiece' | 'takeInput'>> {
  /** The message that the reply is stored in now. */
  readonly replyId: () => string
  readonly onCompacting: (isCompacting: boolean) => void
}

/** Lets the Bot answer the question in the session of its topic. */
export async function work(brain: Brain, sessions: Sessions, task: Task, listener: Listener, signal: AbortSignal): Promise<AgentResult> {
  // The key ring may take long to answer, and a stop must not wait for it.
  await untilAborted(networkOf(brain).ready(), signal)
  const model = await untilAborted(resolveModel(brain, task.model), signal)
  const session = await sessions.open(task)
  try {
    return await answerIn(session, brain, model, task, listener, signal)
  } finally {
    // What is lost of it can be read again in the stored messages.
    await session.flush().catch((error: unknown) => {
      brain.logger.warn({ module: 'run', event: 'session_write_failed', code: errorCode(error) })
    })
  }
}

export const messageOf = (text: string, files: Task['files']): UserMessage =>
  ({ role: 'user', content: [...files, ...(text.trim() ? [{ type: 'text' as const, text }] : [])] })

const questionOf = ({ question, quote, files }: Task): UserMessage =>
  messageOf((quote ? quotedText(quote) : '') + question.content, files)

function answerIn(session: Session, brain: Brain, model: RunModel, task: Task, listener: Listener, signal: AbortSignal): Promise<AgentResult> {
  const { replyId, onPiece, onCompacting, takeInput } = listener
  noteDate(session)
  return runAgent({
    session,
    model,
    input: [{ message: questionOf(task), source: task.question.id }],
    signal,
    onPiece,
    takeInput,
    extensions: new ExtensionHost([compaction(brain, onCompacting)]),
    sections: promptSections(task.bot),
    get replySource() {
      return replyId()
    },
  })
}
