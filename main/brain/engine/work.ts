import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import type { MessageQuote } from '#contract/chat/quote.ts'
import { ExtensionHost } from '#platform/agent/extension.ts'
import { runAgent, type AgentInput, type AgentResult, type AgentRun } from '#platform/agent/run.ts'
import type { Session } from '#platform/agent/session.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { untilAborted } from '#platform/base/wait.ts'
import { ModelFailure } from '#platform/models/failure.ts'
import type { ImagePart, TextPart, UserMessage } from '#platform/models/message.ts'

import type { Brain } from '../brain.ts'
import { services as networkOf } from '../services/network/index.ts'
import { agentErrorCode } from './agentError.ts'
import { compact, isTooLong } from './compaction.ts'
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

/** A session that has grown too long is compacted first. */
async function answerIn(session: Session, brain: Brain, model: RunModel, task: Task, listener: Listener, signal: AbortSignal): Promise<AgentResult> {
  /** Makes room. A session that stays too long still gets its try. */
  const makeRoom = async (): Promise<boolean> => {
    listener.onCompacting(true)
    try {
      return await compact(session, model, brain.store.redact, signal)
    } catch (error) {
      signal.throwIfAborted()
      brain.logger.warn({ module: 'run', event: 'compaction_failed', code: agentErrorCode(error) })
      return false
    } finally {
      listener.onCompacting(false)
    }
  }

  if (isTooLong(session, model)) await makeRoom()
  noteDate(session)
  const input = [{ message: questionOf(task), source: task.question.id }]
  return answer(task.bot, session, model, input, listener, signal).catch(async (error: unknown) => {
    // The estimate was wrong, or the window is smaller than anybody knew. What was said is in the session already.
    const isOverflow = error instanceof ModelFailure && error.reason === 'context_overflow'
    if (!isOverflow || !await makeRoom()) throw error
    return answer(task.bot, session, model, [], listener, signal)
  })
}

export const messageOf = (text: string, files: Task['files']): UserMessage =>
  ({ role: 'user', content: [...files, ...(text.trim() ? [{ type: 'text' as const, text }] : [])] })

const questionOf = ({ question, quote, files }: Task): UserMessage =>
  messageOf((quote ? quotedText(quote) : '') + question.content, files)

function answer(
  bot: Bot,
  session: Session,
  model: RunModel,
  input: readonly AgentInput[],
  { replyId, onPiece, takeInput }: Listener,
  signal: AbortSignal,
): Promise<AgentResult> {
  return runAgent({
    session,
    model,
    input,
    signal,
    onPiece,
    takeInput,
    extensions: new ExtensionHost(),
    sections: promptSections(bot),
    get replySource() {
      return replyId()
    },
  })
}
