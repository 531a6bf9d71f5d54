import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import type { MessageQuote } from '#contract/chat/quote.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import { ExtensionHost } from '#platform/agent/extension.ts'
import { runAgent, type AgentInput, type AgentResult } from '#platform/agent/run.ts'
import type { Session } from '#platform/agent/session.ts'
import { ModelFailure } from '#platform/models/failure.ts'
import type { ImagePart, TextPart, UserMessage } from '#platform/models/message.ts'

import type { Brain } from '../brain.ts'
import { services as networkOf } from '../services/network/index.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { agentErrorCode } from './agentError.ts'
import { compact, isTooLong } from './compaction.ts'
import { noteDate, promptSections } from './prompt.ts'
import { quotedText } from './quote.ts'
import { Reply, type ReplyRoute } from './reply.ts'
import { resolveModel, type ModelChoice, type RunModel } from './runModel.ts'
import type { Sessions } from './sessions.ts'

export interface RunOrder {
  readonly runId: string
  readonly bot: Bot
  readonly model: ModelChoice
  readonly question: Message
  readonly answer: Message
  readonly quote: MessageQuote | undefined
  /** What the model reads of the attachments. */
  readonly files: readonly (TextPart | ImagePart)[]
}

type Outcome =
  | { readonly status: 'done'; readonly result: AgentResult }
  | { readonly status: 'error' | 'aborted'; readonly code: AgentErrorCode }

/** One Bot's work on one message, from its turn in the queue to its stored end. */
export class Run {
  readonly #brain: Brain
  readonly #sessions: Sessions
  readonly #order: RunOrder
  readonly #route: ReplyRoute
  readonly #reply: Reply
  readonly #stop = new AbortController()
  #ended = false

  constructor(brain: Brain, sessions: Sessions, order: RunOrder) {
    this.#brain = brain
    this.#sessions = sessions
    this.#order = order
    const { runId, bot, answer } = order
    this.#route = { botId: bot.id, conversationId: answer.conversationId, runId, messageId: answer.id }
    this.#reply = new Reply(brain, this.#route)
  }

  get id(): string {
    return this.#route.runId
  }

  get topicId(): string {
    return this.#route.conversationId
  }

  get text(): string {
    return this.#reply.text
  }

  /** Shows the new messages to the pages that did not send them. */
  announce(messages: readonly Message[]): void {
    const { botId, conversationId, runId } = this.#route
    for (const message of messages) {
      this.#brain.emit('chat.message', { botId, conversationId, runId, messageId: message.id, message })
    }
    this.#brain.emit('sidebar.changed', { conversationKey: `dm:${botId}` })
  }

  stop(): void {
    const { runs } = this.#brain.store
    runs.requestUserStop(this.id)
    runs.recordStop(this.id, { code: 'user_stopped' })
    this.#stop.abort()
    // One that still waits for its turn ends now and not when the others are done.
    if (runs.get(this.id)?.status === 'queued') this.#end({ status: 'aborted', code: 'aborted' })
  }

  async execute(): Promise<void> {
    const signal = AbortSignal.any([this.#stop.signal, this.#brain.stopping])
    try {
      if (signal.aborted || !this.#brain.store.runs.start(this.id)) return this.#end({ status: 'aborted', code: 'aborted' })
      this.#brain.emit('chat.status', { ...this.#route, state: 'running' })
      this.#end({ status: 'done', result: await this.#work(signal) })
    } catch (error) {
      if (signal.aborted) return this.#end({ status: 'aborted', code: 'aborted' })
      const code = agentErrorCode(error)
      this.#report(error)
      this.#brain.logger.warn({ module: 'run', event: 'run_failed', runId: this.id, code, ...(error instanceof ModelFailure && { status: error.status }) })
      if (code === 'internal' && error instanceof Error) this.#brain.logger.error(error.stack ?? error.message)
      this.#end({ status: 'error', code })
    }
  }

  async #work(signal: AbortSignal): Promise<AgentResult> {
    const { model: choice, question } = this.#order
    await networkOf(this.#brain).ready()
    const [model, session] = await Promise.all([
      resolveModel(this.#brain, choice),
      this.#sessions.open(this.topicId, this.#route.botId, question.id),
    ])
    if (isTooLong(session, model)) await this.#compact(session, model, signal)
    noteDate(session)
    const input = [{ message: this.#question(), source: question.id }]
    const result = await this.#answer(session, model, input, signal).catch(async (error: unknown) => {
      // The estimate was wrong, or the window is smaller than anybody knew.
      const isOverflow = error instanceof ModelFailure && error.reason === 'context_overflow'
      if (!isOverflow || this.text || !await this.#compact(session, model, signal)) throw error
      return this.#answer(session, model, [], signal)
    })
    this.#report()
    await session.flush()
    return result
  }

  #question(): UserMessage {
    const { question, quote, files } = this.#order
    const text = (quote ? quotedText(quote) : '') + question.content
    return { role: 'user', content: [...files, ...(text.trim() ? [{ type: 'text' as const, text }] : [])] }
  }

  #answer(session: Session, model: RunModel, input: readonly AgentInput[], signal: AbortSignal): Promise<AgentResult> {
    return runAgent({
      session,
      model,
      signal,
      input,
      extensions: new ExtensionHost(),
      sections: promptSections(this.#order.bot),
      replySource: this.#route.messageId,
      onPiece: (piece) => {
        if (piece.type === 'text') this.#reply.write(piece.text)
        else if (piece.type === 'toolCall') this.#reply.endPart()
      },
    })
  }

  /** Makes room in the session. One that stays too long still gets its try. */
  async #compact(session: Session, model: RunModel, signal: AbortSignal): Promise<boolean> {
    this.#brain.emit('chat.status', { ...this.#route, state: 'running', compacting: true })
    try {
      return await compact(session, model, signal)
    } catch (error) {
      signal.throwIfAborted()
      this.#brain.logger.warn({ module: 'run', event: 'compaction_failed', runId: this.id, code: agentErrorCode(error) })
      return false
    } finally {
      this.#brain.emit('chat.status', { ...this.#route, state: 'running' })
    }
  }

  #report(failure?: unknown): void {
    modelProviders(this.#brain).models.report(this.#order.model, failure)
  }

  /** Stores the whole reply and the run's end as one, then tells it. */
  #end(outcome: Outcome): void {
    if (this.#ended) return
    this.#ended = true
    this.#reply.close()
    const { store } = this.#brain
    const { messageId, botId } = this.#route
    const stopReason = outcome.status === 'done' ? outcome.result.stopReason : outcome.status
    const usage = this.#usage(outcome, stopReason)
    store.database.transaction(() => {
      store.messages.update(messageId, { content: this.#reply.text, usage, ...(outcome.status === 'done' && { status: 'done' }) })
      store.runs.finish(this.id, outcome.status, stopReason, outcome.status === 'done' ? null : outcome.code)
      if (outcome.status !== 'aborted') store.sidebar.activity(`dm:${botId}`, true)
      store.runEvents.sealTerminal(this.id)
    })
    if (outcome.status === 'error') this.#brain.emit('chat.error', { ...this.#route, code: outcome.code, message: outcome.code })
    else this.#brain.emit('chat.done', { ...this.#route, usage, stopReason })
    this.#brain.emit('chat.status', { botId, conversationId: this.topicId, runId: null, state: 'idle' })
    this.#brain.emit('sidebar.changed', { conversationKey: `dm:${botId}` })
  }

  #usage(outcome: Outcome, stopReason: string) {
    const { model, question } = this.#order
    const { progressTextStart } = this.#reply
    return {
      chatReplyTo: question.id,
      provider: model.provider,
      model: model.id,
      stopReason,
      ...(progressTextStart > 0 && { progressTextStart }),
      ...(outcome.status === 'done' && { tokens: { ...outcome.result.usage } }),
    }
  }
}
