import type { AssistantMessage, ImagePart, ModelTool, TextPart, ToolMessage } from '../models/message.ts'
import type { ModelRequest, StopReason, TokenUsage } from '../models/stream.ts'
import type { ContextMessage } from './context.ts'
import type { Retry } from './reply.ts'
import type { AgentModel } from './run.ts'
import type { NewCompaction, NewEntry, Session } from './session.ts'

/** The run that an event belongs to. */
export interface ActiveRun {
  readonly model: AgentModel
  readonly session: Session
  readonly signal: AbortSignal
  /** Ends the run at once; it fails with this reason. */
  abort(reason: unknown): void
}

export interface ToolResult {
  readonly content: (TextPart | ImagePart)[]
  readonly isError?: boolean | undefined
  /** For whoever shows or records the call; the model never sees them. */
  readonly details?: unknown
}

export interface ToolCall {
  readonly id: string
  readonly name: string
  readonly input: unknown
}

export interface AgentTool extends ModelTool {
  /** A deferred tool is unknown to the model until somebody makes it active. */
  readonly exposure?: 'deferred' | undefined
  /** Calls of parallel tools may run beside each other; all others wait for their turn. */
  readonly mode?: 'parallel' | undefined
  /** Mends the arguments before anybody checks or decides about them. */
  readonly prepare?: ((input: unknown) => unknown) | undefined
  /** What is wrong with the arguments, from a tool that checks them itself; else they are compared with `parameters`. */
  readonly faultOf?: ((input: unknown) => string | undefined) | undefined
  /** Gets only arguments that fit `parameters`. When the run is aborted, nobody waits for its end. */
  execute(call: ToolCall, run: ActiveRun, update: (text: string) => void): Promise<ToolResult>
}

export type TurnOutcome = 'completed' | 'failed' | 'aborted'

/** An event, of which a handler may answer some fields anew. */
interface Event<Fields, Changeable extends keyof Fields = never> {
  readonly event: Readonly<Fields>
  readonly answer: Partial<Pick<Fields, Changeable>>
}
interface InRun {
  run: ActiveRun
}
type OfCall<Fields = object> = InRun & { call: ToolCall } & Fields

/** What happens in a session, in this order. */
export interface AgentEvents {
  /** A run starts: the sections of the system prompt may still change. */
  before_agent_start: Event<InRun & { sections: Map<string, string> }>
  /** A request is about to be put together, with the tools that are active afterwards. */
  turn_start: Event<InRun>
  /** The messages of a request are gathered, the system prompt first. */
  context_with_system: Event<InRun & { messages: readonly ContextMessage[] }, 'messages'>
  before_provider_request: Event<InRun & { request: ModelRequest }, 'request'>
  /** A server that was too busy is asked again, or, without a `retry`, answers after that. */
  request_retry: Event<InRun & { retry?: Retry }>
  /** A reply of the model or the result of a tool is whole and about to enter the session. */
  message_end: Event<InRun & { message: AssistantMessage | ToolMessage; stopReason?: StopReason; usage?: TokenUsage }, 'message'>
  /** A tool is to be called, which a refusal prevents. */
  tool_call: Event<OfCall<{ refusal?: string }>, 'refusal'>
  /** A call will not run, be it refused or impossible. */
  tool_refused: Event<OfCall<{ refusal: string }>>
  tool_execution_start: Event<OfCall>
  tool_execution_update: Event<OfCall<{ text: string }>>
  tool_result: Event<OfCall<{ result: ToolResult }>, 'result'>
  tool_execution_end: Event<OfCall<{ result: ToolResult; durationMs: number }>>
  /** A reply and its tool calls are done, or were cut off; the entries are added to the session. */
  turn_end: Event<InRun & { outcome: TurnOutcome; message: AssistantMessage; entries: readonly NewEntry[] }, 'entries'>
  /** The session has outgrown the model; without a compaction it stays as it is. */
  session_before_compact: Event<InRun & { reason: 'threshold' | 'overflow'; compaction?: NewCompaction }, 'compaction'>
  /** The model has nothing more to do, unless it is to go on with a text. */
  agent_before_settle: Event<InRun & { message: AssistantMessage; stopReason: StopReason; continueWith?: string }, 'continueWith'>
  agent_settled: Event<InRun & { outcome: TurnOutcome }>
}
export type AgentEventName = keyof AgentEvents
export type AgentEvent<Name extends AgentEventName> = AgentEvents[Name]['event']
type Answer<Name extends AgentEventName> = AgentEvents[Name]['answer'] | undefined | void
type Handler<Name extends AgentEventName> = (event: AgentEvent<Name>) => Answer<Name> | Promise<Answer<Name>>

/** What an extension can do to the session it is loaded into. */
export interface ExtensionApi {
  /** Handlers are called in the order in which they subscribed; each gets the event as those before it have left it. */
  on<Name extends AgentEventName>(name: Name, handler: Handler<Name>): void
  registerTool(tool: AgentTool): void
  activeTools(): readonly string[]
  setActiveTools(names: readonly string[]): void
}

export type Extension = (api: ExtensionApi) => void

type Handlers = { [Name in AgentEventName]?: Handler<Name>[] }

/** The extensions of one session. */
export class ExtensionHost implements ExtensionApi {
  readonly #handlers: Handlers = {}
  readonly #tools = new Map<string, AgentTool>()
  #active: readonly string[] = []

  constructor(extensions: readonly Extension[] = []) {
    for (const extension of extensions) extension(this)
  }

  on<Name extends AgentEventName>(name: Name, handler: Handler<Name>): void {
    const handlers: Handler<Name>[] = (this.#handlers[name] ??= [])
    handlers.push(handler)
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

  /** Tells every handler and gives the event as their answers have left it. */
  async emit<Name extends AgentEventName>(name: Name, event: AgentEvent<Name>): Promise<AgentEvent<Name>> {
    let current = event
    for (const handler of this.#handlers[name] ?? []) {
      const answer = await handler(current)
      if (answer) current = { ...current, ...answer }
    }
    return current
  }
}
