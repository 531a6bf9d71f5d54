import type { AssistantMessage, ImagePart, TextPart } from '../models/message.ts'
import type { ModelRequest, StopReason, TokenUsage } from '../models/stream.ts'
import type { ContextMessage } from './context.ts'
import type { NewEntry } from './session.ts'

export interface ToolResult {
  readonly content: (TextPart | ImagePart)[]
  readonly isError?: boolean
  /** For whoever shows or records the call; the model never sees them. */
  readonly details?: unknown
}

export interface AgentTool {
  readonly name: string
  readonly description: string
  /** A JSON Schema; arguments that break it never reach `execute`. */
  readonly parameters: Readonly<Record<string, unknown>>
  /** A deferred tool is unknown to the model until somebody makes it active. */
  readonly exposure?: 'deferred'
  /** Calls of parallel tools may run beside each other; all others wait for their turn. */
  readonly mode?: 'parallel'
  /** Mends the arguments before they are checked. */
  prepare?(input: unknown): unknown
  execute(call: { id: string; input: unknown }, signal: AbortSignal, update: (text: string) => void): Promise<ToolResult>
}

export interface ToolCallEvent {
  readonly id: string
  readonly name: string
  readonly input: unknown
  readonly signal: AbortSignal
}

export type TurnOutcome = 'completed' | 'failed' | 'aborted'

/** What happens in a session, in this order; each handler gets the event and may answer it. */
export interface AgentEvents {
  /** A run starts: the sections of the system prompt may still change. */
  before_agent_start: { event: { readonly sections: Map<string, string> }; answer: never }
  /** The messages of a request are gathered; an answer replaces them. */
  context_with_system: { event: { readonly messages: readonly ContextMessage[]; readonly signal: AbortSignal }; answer: { messages: readonly ContextMessage[] } }
  /** The request is about to leave; an answer replaces it. */
  before_provider_request: { event: ModelRequest; answer: ModelRequest }
  /** A reply of the model is whole. */
  message_end: { event: { readonly message: AssistantMessage; readonly usage: TokenUsage; readonly stopReason: StopReason }; answer: never }
  /** A tool is to be called; the first handler that blocks it decides. */
  tool_call: { event: ToolCallEvent; answer: { readonly block: true; readonly reason: string } }
  tool_execution_start: { event: ToolCallEvent; answer: never }
  tool_execution_update: { event: ToolCallEvent & { readonly text: string }; answer: never }
  /** The result of a call; an answer replaces what the model reads of it. */
  tool_result: { event: ToolCallEvent & { readonly result: ToolResult }; answer: ToolResult }
  tool_execution_end: { event: ToolCallEvent & { readonly result: ToolResult }; answer: never }
  /** A reply and its tool calls are done; the entries answered are added to the session. */
  turn_end: { event: { readonly outcome: TurnOutcome; readonly message: AssistantMessage; readonly entries: readonly NewEntry[] }; answer: readonly NewEntry[] }
  /** The model has nothing more to do; an answer makes it go on with that text. */
  agent_before_settle: { event: { readonly message: AssistantMessage }; answer: { readonly continueWith: string } }
  agent_settled: { event: { readonly outcome: TurnOutcome }; answer: never }
  session_shutdown: { event: Record<never, never>; answer: never }
}
export type AgentEventName = keyof AgentEvents
type Answer<Name extends AgentEventName> = AgentEvents[Name]['answer']
type Handler<Name extends AgentEventName> = (event: AgentEvents[Name]['event']) => Answer<Name> | undefined | Promise<Answer<Name> | undefined>

/** What an extension can do to the session it is loaded into. */
export interface ExtensionApi {
  on<Name extends AgentEventName>(name: Name, handler: Handler<Name>): void
  registerTool(tool: AgentTool): void
  activeTools(): readonly string[]
  setActiveTools(names: readonly string[]): void
}

export interface Extension {
  readonly name: string
  register(api: ExtensionApi): void
}

type Handlers = { [Name in AgentEventName]?: Handler<Name>[] }

/** The extensions of one session, with their handlers in the order in which they subscribed. */
export class ExtensionHost implements ExtensionApi {
  readonly #handlers: Handlers = {}
  readonly #subscribed = new Map<string, Set<AgentEventName>>()
  readonly #tools = new Map<string, AgentTool>()
  #active: readonly string[] = []
  #loading = ''

  constructor(extensions: readonly Extension[] = []) {
    for (const extension of extensions) {
      this.#loading = extension.name
      this.#subscribed.set(extension.name, new Set())
      extension.register(this)
    }
  }

  /** Whether an extension was loaded and listens to an event. */
  listens(extension: string, name: AgentEventName): boolean {
    return this.#subscribed.get(extension)?.has(name) ?? false
  }

  on<Name extends AgentEventName>(name: Name, handler: Handler<Name>): void {
    const handlers: Handler<Name>[] = (this.#handlers[name] ??= [])
    handlers.push(handler)
    this.#subscribed.get(this.#loading)?.add(name)
  }

  registerTool(tool: AgentTool): void {
    if (this.#tools.has(tool.name)) throw new Error(`Tool registered twice: ${tool.name}`)
    this.#tools.set(tool.name, tool)
    if (tool.exposure !== 'deferred') this.#active = [...this.#active, tool.name]
  }

  activeTools(): readonly string[] {
    return this.#active
  }

  setActiveTools(names: readonly string[]): void {
    this.#active = names.filter((name) => this.#tools.has(name))
  }

  /** An active tool; a hidden one cannot be called. */
  tool(name: string): AgentTool | undefined {
    return this.#active.includes(name) ? this.#tools.get(name) : undefined
  }

  /** Tells the handlers in turn and gives their answers, left out where a handler had none. */
  async *ask<Name extends AgentEventName>(name: Name, event: AgentEvents[Name]['event']): AsyncGenerator<Answer<Name>> {
    for (const handler of this.#handlers[name] ?? []) {
      const answer = await handler(event)
      if (answer !== undefined) yield answer
    }
  }

  async tell<Name extends AgentEventName>(name: Name, event: AgentEvents[Name]['event']): Promise<void> {
    for (const handler of this.#handlers[name] ?? []) await handler(event)
  }
}
