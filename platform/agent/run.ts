import type { ModelEndpoint, ThinkingLevel } from '../models/adapter.ts'
import { ModelFailure } from '../models/failure.ts'
import { userText, type AssistantMessage, type ToolCallPart, type ToolMessage, type UserMessage } from '../models/message.ts'
import type { ModelPiece, StopReason, TokenUsage } from '../models/stream.ts'
import { contextBudget, contextOf, contextTokens } from './context.ts'
import type { ActiveRun, ExtensionHost, TurnOutcome } from './extension.ts'
import { readReply, type Reply } from './reply.ts'
import { requestOf } from './request.ts'
import type { Session } from './session.ts'
import { runTools } from './tools.ts'

export interface AgentModel {
  readonly provider: ModelEndpoint
  readonly id: string
  /** In tokens. */
  readonly contextWindow: number
  readonly readsImages: boolean
  readonly thinking?: ThinkingLevel | undefined
  readonly maxTokens?: number | undefined
}

export interface AgentInput {
  readonly message: UserMessage
  readonly source?: string | undefined
}

export interface AgentRun {
  readonly session: Session
  readonly extensions: ExtensionHost
  readonly model: AgentModel
  /** The parts of the system prompt by name, in the order in which the model reads them. */
  readonly sections: ReadonlyMap<string, string>
  readonly input: readonly AgentInput[]
  /** Names the record in which the replies are kept, as the sources of the input do. */
  readonly replySource?: string | undefined
  readonly signal: AbortSignal
  /** Gets what the model writes as it comes. */
  readonly onPiece: (piece: Exclude<ModelPiece, { type: 'end' }>) => void
  /** What a person has added meanwhile: asked after each turn, and once more when there is nothing left to do. */
  readonly takeInput?: (at: 'turn' | 'end') => readonly AgentInput[]
}

export interface AgentResult {
  readonly stopReason: StopReason
  /** Of all the turns together. */
  readonly usage: TokenUsage
}

/**
 * Lets a model work on the input until it has nothing more to do: it answers, its tool calls are run, it reads their
 * results, and so on. Fails with a `ModelFailure`, with the reason of whoever aborted it, or with what a handler threw;
 * the session then holds everything up to that moment.
 */
export async function runAgent(options: AgentRun): Promise<AgentResult> {
  const { model, session, extensions } = options
  const stop = new AbortController()
  const signal = AbortSignal.any([options.signal, stop.signal])
  const run: ActiveRun = { model, session, signal, abort: (reason) => stop.abort(reason) }
  let result: AgentResult
  try {
    result = await new AgentLoop(options, run).work()
  } catch (error) {
    // Why the run failed matters more than what fails after it.
    await extensions.emit('agent_settled', { run, outcome: options.signal.aborted ? 'aborted' : 'failed' }).catch(() => {})
    throw error
  }
  await extensions.emit('agent_settled', { run, outcome: 'completed' })
  return result
}

class AgentLoop {
  readonly #options: AgentRun
  readonly #run: ActiveRun
  readonly #sections: Map<string, string>
  /** The size of the session when nothing could be left out of it. */
  #incompressible = 0

  constructor(options: AgentRun, run: ActiveRun) {
    this.#options = options
    this.#run = run
    this.#sections = new Map(options.sections)
  }

  async work(): Promise<AgentResult> {
    const { extensions, input, takeInput } = this.#options
    await this.#compactWhenLong()
    await extensions.emit('before_agent_start', { run: this.#run, sections: this.#sections })
    this.#add(input)
    let usage: TokenUsage = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 }
    for (;;) {
      const reply = await this.#takeTurn()
      usage = add(usage, reply.usage)
      const isWorking = reply.stopReason === 'tools'
      const more = isWorking ? takeInput?.('turn') ?? [] : await this.#whatFollows(reply)
      if (!isWorking && more.length === 0) return { stopReason: reply.stopReason, usage }
      await this.#compactWhenLong()
      this.#add(more)
    }
  }

  #add(input: readonly AgentInput[]): void {
    for (const { message, source } of input) this.#options.session.append({ type: 'message', message, source })
  }

  async #whatFollows({ message, stopReason }: Reply): Promise<readonly AgentInput[]> {
    const { extensions, takeInput } = this.#options
    const input = takeInput?.('end') ?? []
    if (input.length > 0) return input
    const { continueWith } = await extensions.emit('agent_before_settle', { run: this.#run, message, stopReason })
    return continueWith === undefined ? [] : [{ message: userText(continueWith) }]
  }

  /** One reply of the model with the calls that it asks for. */
  async #takeTurn(): Promise<Reply> {
    const { session, extensions } = this.#options
    const reply = await this.#readReply()
    const message = await this.#finish(reply.message, { stopReason: reply.stopReason, usage: reply.usage })
    session.append({ type: 'message', message, source: this.#options.replySource })
    const calls = message.content.filter((part): part is ToolCallPart => part.type === 'toolCall')
    for await (const result of runTools(calls, extensions, this.#run)) {
      session.append({ type: 'message', message: await this.#finish(result) })
    }
    await this.#endTurn(this.#run.signal.aborted ? 'aborted' : 'completed', message)
    this.#run.signal.throwIfAborted()
    // Some servers end a reply with tool calls as if it had simply stopped.
    return { ...reply, message, stopReason: calls.length > 0 ? 'tools' : reply.stopReason }
  }

  async #readReply(): Promise<Reply> {
    const { session, extensions, onPiece, replySource } = this.#options
    let text = ''
    try {
      const request = await requestOf(this.#run, extensions, this.#sections)
      return await readReply(request, {
        onPiece: (piece) => {
          if (piece.type === 'text') text += piece.text
          onPiece(piece)
        },
        onRetry: (retry) => extensions.emit('request_retry', { run: this.#run, ...(retry && { retry }) }),
      })
    } catch (error) {
      // The estimate was wrong, or the window is smaller than anybody knew.
      const isTooLong = error instanceof ModelFailure && error.reason === 'context_overflow'
      if (isTooLong && !text && await this.#compact('overflow')) return this.#readReply()
      const message: AssistantMessage = { role: 'assistant', content: text ? [{ type: 'text', text }] : [] }
      // The person has seen this much, so the next request must know of it.
      if (text) session.append({ type: 'message', message, source: replySource })
      await this.#endTurn(this.#run.signal.aborted ? 'aborted' : 'failed', message)
      throw error
    }
  }

  /** The message as the session is to have it. */
  async #finish<Message extends AssistantMessage | ToolMessage>(message: Message, reply: Partial<Pick<Reply, 'stopReason' | 'usage'>> = {}): Promise<Message> {
    const event = { run: this.#run, message, ...reply }
    const finished = (await this.#options.extensions.emit('message_end', event)).message
    const isAlike = (other: AssistantMessage | ToolMessage): other is Message => other.role === message.role
    return isAlike(finished) ? finished : message
  }

  async #endTurn(outcome: TurnOutcome, message: AssistantMessage): Promise<void> {
    const { session, extensions } = this.#options
    const { entries } = await extensions.emit('turn_end', { run: this.#run, outcome, message, entries: [] })
    for (const entry of entries) session.append(entry)
  }

  async #compactWhenLong(): Promise<void> {
    const tokens = contextTokens(contextOf(this.#run.session.entries))
    const isTooLong = tokens >= contextBudget(this.#run.model.contextWindow).triggerTokens
    // What could not be made shorter a moment ago is not tried again with each call of a tool.
    if (!isTooLong || tokens < this.#incompressible * 1.2) return
    if (!await this.#compact('threshold')) this.#incompressible = tokens
  }

  async #compact(reason: 'threshold' | 'overflow'): Promise<boolean> {
    const { session, extensions } = this.#options
    const { compaction } = await extensions.emit('session_before_compact', { run: this.#run, reason })
    this.#run.signal.throwIfAborted()
    if (compaction) session.append(compaction)
    return compaction !== undefined
  }
}

const add = (a: TokenUsage, b: TokenUsage): TokenUsage => ({
  input: a.input + b.input,
  output: a.output + b.output,
  cacheRead: a.cacheRead + b.cacheRead,
  cacheWrite: a.cacheWrite + b.cacheWrite,
})
