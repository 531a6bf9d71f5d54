import { randomUUID } from 'node:crypto'

import type { ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { AgentInput, AgentResult } from '#platform/agent/run.ts'
import { ModelFailure } from '#platform/models/failure.ts'

import type { Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { Additions } from './additions.ts'
import { agentErrorCode } from './agentError.ts'
import { Reply } from './reply.ts'
import { startRun, type Accepted } from './sending.ts'
import type { Sessions } from './sessions.ts'
import { work, type Task } from './work.ts'

type Outcome =
  | { readonly status: 'done'; readonly result: AgentResult }
  | { readonly status: 'error' | 'aborted'; readonly code: AgentErrorCode }

/** One Bot's work on one message, from its turn in the queue to its stored end. */
export class Run {
  readonly id: string
  readonly botId: string
  readonly topicId: string
  readonly #brain: Brain
  readonly #sessions: Sessions
  readonly #task: Task
  readonly #additions: Additions
  readonly #stop = new AbortController()
  #reply: Reply
  /** Stored with its message; the others start when their turn comes. */
  #hasStarted: boolean
  /** What the pages don't know of yet. */
  #unannounced: readonly Message[]
  #ended = false

  constructor(brain: Brain, sessions: Sessions, { sent, task, messages, hasStarted }: Accepted) {
    this.id = sent.runId
    this.botId = task.bot.id
    this.topicId = task.question.conversationId
    this.#brain = brain
    this.#sessions = sessions
    this.#task = task
    this.#additions = new Additions(brain.store, (message) => this.announce(message))
    this.#reply = this.#newReply(sent.assistantMessageId)
    this.#hasStarted = hasStarted
    this.#unannounced = messages
    // The sender has its answer first, and the model its request.
    setImmediate(() => setImmediate(() => this.#announceStart()))
  }

  get hasEnded(): boolean {
    return this.#ended
  }

  /** The text so far of a reply that is being written. */
  textOf(messageId: string): string | undefined {
    return messageId === this.#reply.route.messageId ? this.#reply.text : undefined
  }

  /** Shows new or changed messages to the pages that did not send them. */
  announce(...messages: readonly Message[]): void {
    const { botId, topicId: conversationId, id: runId } = this
    for (const message of messages) {
      this.#brain.emit('chat.message', { botId, conversationId, runId, messageId: message.id, message })
    }
  }

  requireRoom(): void {
    this.#additions.requireRoom()
  }

  add(message: Message, input: AgentInput): void {
    this.#additions.add(message, input)
    this.announce(message)
  }

  setMode(requestId: string, mode: ChatAdditionMode): Message {
    return this.#additions.setMode(requestId, mode)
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
      signal.throwIfAborted()
      if (!this.#hasStarted) this.#start()
      const result = await work(this.#brain, this.#sessions, this.#task, {
        replyId: () => this.#reply.route.messageId,
        onPiece: (piece) => {
          this.#announceStart()
          if (piece.type === 'text') this.#reply.write(piece.text)
          else if (piece.type === 'toolCall') this.#reply.endPart()
        },
        onCompacting: (compacting) => this.#showRunning(compacting),
        takeInput: (at) => this.#takeAdditions(at),
      }, signal)
      this.#report()
      this.#end({ status: 'done', result })
    } catch (error) {
      if (signal.aborted) return this.#end({ status: 'aborted', code: 'aborted' })
      this.#report(error)
      this.#end({ status: 'error', code: this.#log(error) })
    }
  }

  /** For a run that had to wait for its turn. */
  #start(): void {
    if (!startRun(this.#brain.store, this.id, this.topicId, this.botId)) this.#stop.abort()
    this.#stop.signal.throwIfAborted()
    this.#announceStart()
    this.#hasStarted = true
    this.#showRunning()
  }

  /** Comes before all else that the pages hear of the run. */
  #announceStart(): void {
    if (this.#unannounced.length === 0) return
    const messages = this.#unannounced
    this.#unannounced = []
    this.announce(...messages)
    if (this.#hasStarted) this.#showRunning()
  }

  #showRunning(compacting = false): void {
    this.#announceStart()
    this.#brain.emit('chat.status', { ...this.#reply.route, state: 'running', ...(compacting && { compacting }) })
  }

  #newReply(messageId: string): Reply {
    return new Reply(this.#brain, { botId: this.botId, conversationId: this.topicId, runId: this.id, messageId })
  }

  /** What was said so far answered what came before, so a new reply begins below the addition. */
  #takeAdditions(at: 'turn' | 'end'): AgentInput[] {
    const input = this.#additions.take(at)
    const latest = input.at(-1)?.source
    if (latest === undefined || !this.#reply.text) return input
    const { store } = this.#brain
    const id = randomUUID()
    const finished = this.#reply
    finished.close()
    const messages = store.database.transaction(() => {
      const ended = store.messages.record(finished.route.messageId, finished.facts('stop'), { content: finished.text, status: 'done' })
      const next = store.messages.insert({
        id, conversationId: this.topicId, role: 'assistant', content: '', status: 'streaming', runId: this.id, botId: this.botId,
        usage: { chatReplyTo: latest }, markUnread: false,
      })
      store.runs.reply(this.id, id)
      return ended ? [ended, next] : [next]
    })
    this.#reply = this.#newReply(id)
    this.announce(...messages)
    return input
  }

  #report(failure?: unknown): void {
    modelProviders(this.#brain).models.report(this.#task.model, failure)
  }

  #log(error: unknown): AgentErrorCode {
    const code = agentErrorCode(error)
    const status = error instanceof ModelFailure ? error.status : undefined
    this.#brain.logger.warn({ module: 'run', event: 'run_failed', runId: this.id, code, status })
    if (code === 'internal' && error instanceof Error) this.#brain.logger.error(error.stack ?? error.message)
    return code
  }

  /** Stores the end, then tells it. */
  #end(outcome: Outcome): void {
    if (this.#ended) return
    this.#ended = true
    this.#announceStart()
    this.#reply.close()
    const { route } = this.#reply
    try {
      const facts = this.#storeEnd(outcome)
      if (outcome.status === 'error') this.#brain.emit('chat.error', { ...route, code: outcome.code, message: outcome.code })
      else this.#brain.emit('chat.done', { ...route, ...facts })
    } catch (error) {
      // The next start ends it in the store; the pages can't wait that long.
      const code = this.#log(error)
      this.#brain.emit('chat.error', { ...route, code, message: code })
    }
    this.#brain.emit('chat.status', { botId: this.botId, conversationId: this.topicId, runId: null, state: 'idle' })
    this.#brain.emit('sidebar.changed', { conversationKey: `dm:${this.botId}` })
  }

  /** The whole reply and the run's end as one. */
  #storeEnd(outcome: Outcome): { usage: Message['usage'] | undefined; stopReason: string } {
    const { store } = this.#brain
    const { route, text } = this.#reply
    const isDone = outcome.status === 'done'
    const stopReason = isDone ? outcome.result.stopReason : outcome.status
    const facts = { ...this.#reply.facts(stopReason), model: { ...this.#task.model }, ...(isDone && { tokens: { ...outcome.result.usage } }) }
    const usage = store.database.transaction(() => {
      const message = store.messages.record(route.messageId, facts, { content: text, ...(isDone && { status: 'done' }) })
      store.runs.finish(this.id, outcome.status, stopReason, isDone ? null : outcome.code)
      if (outcome.status !== 'aborted') store.sidebar.activity(`dm:${this.botId}`, true)
      // A stop of the brain still has to say that it was one.
      if (!this.#brain.stopping.aborted) store.runEvents.sealTerminal(this.id)
      return message?.usage
    })
    this.#additions.close(!isDone)
    return { usage, stopReason }
  }
}
