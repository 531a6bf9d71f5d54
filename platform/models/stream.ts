import type { LanguageModelV3FinishReason, LanguageModelV3FunctionTool, LanguageModelV3StreamPart, LanguageModelV3ToolCall, LanguageModelV3Usage } from '@ai-sdk/provider'

import { connectModel, providerOptions, type ModelEndpoint, type ThinkingLevel } from './adapter.ts'
import { modelFailure, ModelFailure } from './failure.ts'
import type { AssistantMessage, ModelMessage, ModelTool, ProviderNotes, TextPart, ThinkingPart, ToolCallPart } from './message.ts'
import { inTurns } from './inTurns.ts'
import { promptOf } from './prompt.ts'

export interface ModelRequest {
  readonly provider: ModelEndpoint
  readonly model: string
  readonly messages: readonly ModelMessage[]
  readonly tools?: readonly ModelTool[]
  /** Only for models that can think. */
  readonly thinking?: ThinkingLevel | undefined
  readonly maxTokens?: number | undefined
  readonly signal: AbortSignal
}

export interface TokenUsage {
  /** All that was read, cached or not. */
  readonly input: number
  readonly output: number
  readonly cacheRead: number
  readonly cacheWrite: number
}

export type StopReason = 'stop' | 'length' | 'tools' | 'refused'

/** What arrives of a reply: its text and thoughts as they are written, and at the end the whole of it. */
export type ModelPiece =
  | { readonly type: 'text' | 'thinking'; readonly text: string }
  /** So much of a long call's arguments is written. */
  | { readonly type: 'toolInput'; readonly name: string; readonly characters: number }
  | { readonly type: 'toolCall'; readonly call: ToolCallPart }
  | { readonly type: 'end'; readonly message: AssistantMessage; readonly stopReason: StopReason; readonly usage: TokenUsage }

/**
 * Asks a model and gives its reply piece by piece; the last piece is always the end. Fails with a `ModelFailure`, or
 * with the signal's reason when that aborts.
 */
export async function* streamModel(request: ModelRequest): AsyncGenerator<ModelPiece, void, undefined> {
  const { provider, model, signal } = request
  try {
    signal.throwIfAborted()
    const client = await connectModel(provider, model)
    const { stream } = await client.doStream({
      prompt: promptOf(request.messages, provider, model),
      abortSignal: signal,
      providerOptions: providerOptions(provider.api, model, request.thinking),
      ...(request.maxTokens && { maxOutputTokens: request.maxTokens }),
      ...(request.tools?.length && { tools: request.tools.map(declare) }),
    })
    yield* inTurns(readReply(stream))
  } catch (error) {
    signal.throwIfAborted()
    throw modelFailure(error)
  }
}

const declare = ({ name, description, parameters }: ModelTool): LanguageModelV3FunctionTool =>
  ({ type: 'function', name, description, inputSchema: parameters })

/** Few people would follow each character. */
const TOLD_EVERY = 200

async function* readReply(stream: AsyncIterable<LanguageModelV3StreamPart>): AsyncGenerator<ModelPiece, void, undefined> {
  const reply = new ReplyBuilder()
  const inputs = new Map<string, { readonly name: string; characters: number; told: number }>()
  for await (const part of stream) {
    switch (part.type) {
      case 'text-start':
      case 'text-end':
        reply.note(part.id, 'text', part.providerMetadata)
        break
      case 'reasoning-start':
      case 'reasoning-end':
        reply.note(part.id, 'thinking', part.providerMetadata)
        break
      case 'text-delta':
      case 'reasoning-delta': {
        const type = part.type === 'text-delta' ? 'text' : 'thinking'
        reply.note(part.id, type, part.providerMetadata, part.delta)
        if (part.delta) yield { type, text: part.delta }
        break
      }
      case 'tool-input-start':
        inputs.set(part.id, { name: part.toolName, characters: 0, told: 0 })
        break
      case 'tool-input-delta': {
        const input = inputs.get(part.id)
        if (!input) break
        input.characters += part.delta.length
        // The whole call, which counts as well, only comes at the end.
        if (input.characters > MAX_LENGTH) throw reply.endless()
        if (input.characters - input.told < TOLD_EVERY) break
        input.told = input.characters
        yield { type: 'toolInput', name: input.name, characters: input.characters }
        break
      }
      case 'tool-call':
        yield { type: 'toolCall', call: reply.add(part) }
        break
      case 'error':
        throw isMissingEnd(part.error) ? reply.endedEarly() : part.error
      case 'finish':
        // Some clients end a reply like this when its server didn't.
        if (part.finishReason.unified === 'other' && part.finishReason.raw === undefined) throw reply.endedEarly()
        yield { type: 'end', message: reply.finish(), stopReason: stopReasonOf(part.finishReason), usage: usageOf(part.usage) }
        return
    }
  }
  throw reply.endedEarly()
}

/** How one of the clients calls a reply that its server broke off. */
const isMissingEnd = (error: unknown): boolean =>
  error instanceof Error && error.name === 'AI_InvalidResponseDataError' && 'data' in error && error.data === undefined

/** Several times what any model writes at once; whoever passes replies on and stores them can rely on it. */
const MAX_LENGTH = 2_000_000

/** Puts the parts of a reply together in the order in which they began. */
class ReplyBuilder {
  readonly content: AssistantMessage['content'] = []
  readonly #open = new Map<string, TextPart | ThinkingPart>()
  #length = 0

  note(id: string, type: 'text' | 'thinking', notes: ProviderNotes | undefined, text = ''): void {
    this.#count(text)
    const key = `${type}:${id}`
    const part = this.#open.get(key) ?? this.#begin(key, type)
    part.text += text
    if (notes) part.notes = { ...part.notes, ...notes }
  }

  add(call: LanguageModelV3ToolCall): ToolCallPart {
    this.#count(call.input)
    const part = readCall(call)
    this.content.push(part)
    return part
  }

  #count(text: string): void {
    this.#length += text.length
    if (this.#length > MAX_LENGTH) throw this.endless()
  }

  #begin(key: string, type: 'text' | 'thinking'): TextPart | ThinkingPart {
    const part = { type, text: '' }
    this.#open.set(key, part)
    this.content.push(part)
    return part
  }

  endless(): ModelFailure {
    return new ModelFailure('provider_error', 'The reply has no end')
  }

  /** Where nothing came at all, the answer was no reply, such as a page that asks for a login. */
  endedEarly(): ModelFailure {
    return new ModelFailure(this.content.length > 0 ? 'network' : 'provider_error', 'The reply ended early')
  }

  finish(): AssistantMessage {
    return { role: 'assistant', content: this.content.filter((part) => part.type === 'toolCall' || part.text || part.notes) }
  }
}

function readCall({ toolCallId, toolName, input, providerMetadata }: LanguageModelV3ToolCall): ToolCallPart {
  const call = { type: 'toolCall', id: toolCallId, name: toolName, ...(providerMetadata && { notes: providerMetadata }) } as const
  try {
    return { ...call, input: input.trim() ? JSON.parse(input) : {} }
  } catch (error) {
    return { ...call, input: {}, inputError: error instanceof Error ? error.message : 'Invalid JSON' }
  }
}

function stopReasonOf({ unified, raw }: LanguageModelV3FinishReason): StopReason {
  switch (unified) {
    case 'tool-calls':
      return 'tools'
    case 'length':
      return 'length'
    case 'content-filter':
      return 'refused'
    case 'error':
      // The model garbled a call, which it hardly does twice.
      throw new ModelFailure('provider_error', raw ?? 'error', undefined, raw === 'MALFORMED_FUNCTION_CALL' ? 0 : undefined)
    case 'stop':
    case 'other':
      return 'stop'
  }
}

const usageOf = ({ inputTokens, outputTokens }: LanguageModelV3Usage): TokenUsage => ({
  input: inputTokens.total ?? 0,
  output: outputTokens.total ?? 0,
  cacheRead: inputTokens.cacheRead ?? 0,
  cacheWrite: inputTokens.cacheWrite ?? 0,
})
