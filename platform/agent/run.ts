import { sleep } from '../base/wait.ts'
import type { ModelEndpoint, ThinkingLevel } from '../models/adapter.ts'
import { ModelFailure } from '../models/failure.ts'
import type { AssistantMessage, ToolCallPart, UserMessage } from '../models/message.ts'
import { streamModel, type ModelPiece, type ModelRequest, type StopReason, type TokenUsage } from '../models/stream.ts'
import { contextOf, type ContextMessage } from './context.ts'
import type { ExtensionHost } from './extension.ts'
import type { Session } from './session.ts'
import { runTools } from './tools.ts'

export interface AgentModel {
  readonly provider: ModelEndpoint
  readonly id: string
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
 * results, and so on. Fails with a `ModelFailure`, with the signal's reason, or with what a handler threw; the session
 * then holds everything up to that moment.
 */
export async function runAgent(run: AgentRun): Promise<AgentResult> {
  const { session, extensions, signal } = run
  const sections = new Map(run.sections)
  await extensions.tell('before_agent_start', { sections })
  addInput(session, run.input)
  let usage: TokenUsage = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 }
  try {
    for (;;) {
      const reply = await takeTurn(run, sections)
      usage = add(usage, reply.usage)
      if (reply.stopReason === 'tools') {
        addInput(session, run.takeInput?.('turn') ?? [])
        continue
      }
      const more = await whatFollows(run, reply.message)
      if (more.length > 0) {
        addInput(session, more)
        continue
      }
      await extensions.tell('agent_settled', { outcome: 'completed' })
      return { stopReason: reply.stopReason, usage }
    }
  } catch (error) {
    await extensions.tell('agent_settled', { outcome: signal.aborted ? 'aborted' : 'failed' })
    throw error
  }
}

function addInput(session: Session, input: readonly AgentInput[]): void {
  for (const { message, source } of input) session.append({ type: 'message', message, source })
}

async function whatFollows({ takeInput, extensions }: AgentRun, message: AssistantMessage): Promise<readonly AgentInput[]> {
  const input = takeInput?.('end') ?? []
  if (input.length > 0) return input
  for await (const { continueWith } of extensions.ask('agent_before_settle', { message })) {
    return [{ message: { role: 'user', content: [{ type: 'text', text: continueWith }] } }]
  }
  return []
}

type Reply = Extract<ModelPiece, { type: 'end' }>

/** One reply of the model with the calls that it asks for. */
async function takeTurn(run: AgentRun, sections: ReadonlyMap<string, string>): Promise<Reply> {
  const { session, extensions, signal } = run
  const reply = await readReply(run, await requestOf(run, sections))
  session.append({ type: 'message', message: reply.message, source: run.replySource })
  await extensions.tell('message_end', reply)
  const calls = reply.message.content.filter((part): part is ToolCallPart => part.type === 'toolCall')
  for await (const message of runTools(calls, extensions, signal)) session.append({ type: 'message', message })
  for await (const entries of extensions.ask('turn_end', { outcome: signal.aborted ? 'aborted' : 'completed', message: reply.message, entries: [] })) {
    for (const entry of entries) session.append(entry)
  }
  signal.throwIfAborted()
  // Some servers end a reply with tool calls as if it had simply stopped.
  return calls.length > 0 ? { ...reply, stopReason: 'tools' } : reply
}

async function requestOf({ session, extensions, model, signal }: AgentRun, sections: ReadonlyMap<string, string>): Promise<ModelRequest> {
  const system = [...sections.values()].filter(Boolean).join('\n\n')
  let messages: readonly ContextMessage[] = [{ message: { role: 'system', text: system } }, ...contextOf(session.entries)]
  for await (const answer of extensions.ask('context_with_system', { messages, signal })) messages = answer.messages
  let request: ModelRequest = {
    provider: model.provider,
    model: model.id,
    messages: messages.map(({ message }) => message),
    tools: extensions.activeTools().flatMap((name) => extensions.tool(name) ?? []),
    thinking: model.thinking,
    maxTokens: model.maxTokens,
    signal,
  }
  for await (const answer of extensions.ask('before_provider_request', request)) request = answer
  return request
}

/** How long to wait before each new try. */
const RETRY_DELAYS_MS = [1000, 3000, 8000]
const LONGEST_RETRY_MS = 30_000
/** A server that kept silent for longer would most likely do so again. */
const LONGEST_FAILED_TRY_MS = 60_000

async function readReply(run: AgentRun, request: ModelRequest): Promise<Reply> {
  for (let tries = 0; ; tries++) {
    let text = ''
    const startedAt = performance.now()
    try {
      for await (const piece of streamModel(request)) {
        if (piece.type === 'end') return piece
        if (piece.type === 'text') text += piece.text
        run.onPiece(piece)
      }
    } catch (error) {
      const isFinal = text !== '' || performance.now() - startedAt > LONGEST_FAILED_TRY_MS
      const delay = isFinal ? undefined : retryDelay(error, tries)
      if (delay !== undefined) {
        await sleep(delay, run.signal)
        continue
      }
      // The person has seen this much, so the next request must know of it.
      if (text) {
        const message: AssistantMessage = { role: 'assistant', content: [{ type: 'text', text }] }
        run.session.append({ type: 'message', message, source: run.replySource })
      }
      throw error
    }
  }
}

/** A busy or unreachable server may answer the same request a little later. */
function retryDelay(error: unknown, tries: number): number | undefined {
  if (!(error instanceof ModelFailure) || !['rate_limited', 'provider_overloaded', 'network'].includes(error.reason)) return undefined
  const delay = RETRY_DELAYS_MS[tries]
  const asked = error.retryAfterMs ?? 0
  return delay === undefined || asked > LONGEST_RETRY_MS ? undefined : Math.max(delay, asked)
}

const add = (a: TokenUsage, b: TokenUsage): TokenUsage => ({
  input: a.input + b.input,
  output: a.output + b.output,
  cacheRead: a.cacheRead + b.cacheRead,
  cacheWrite: a.cacheWrite + b.cacheWrite,
})
