import { type CallToolResult, Client, ProtocolError, SdkError, SdkErrorCode, SdkHttpError, type Tool, type Transport, UnauthorizedError } from '@modelcontextprotocol/client'

import { sleep, untilAborted } from '../base/wait.ts'
import { McpCallError } from './callError.ts'
import { faultIn } from './schemaCheck.ts'
import { normalizeToolArguments } from './toolCall.ts'

export type { CallToolResult, Tool, Transport }

export interface McpClientOptions {
  readonly transport: Transport
  /** Ends the connection. */
  readonly signal: AbortSignal
  /** For the handshake and the first list of tools. */
  readonly openTimeoutMs: number
  /** Also told when the same tools come again. */
  readonly onToolsChanged: (tools: readonly Tool[]) => void
  /** The server has ended the connection. */
  readonly onClosed: () => void
}

/** Some tools work for minutes; each sign of progress gives them as much again. */
const CALL_MS = 5 * 60_000
const CALL_TOTAL_MS = 60 * 60_000
const LIST_MS = 30_000
/** A server that changes its tools faster than this is asked more and more rarely. */
const CALM_MS = 60_000
const FIRST_PAUSE_MS = 500

/** The connection to one server. It sends each call at most once, and never connects again by itself. */
export class McpClient {
  readonly #client: Client
  readonly #options: McpClientOptions
  /** Aborts when the connection is over, for whatever reason. */
  readonly #ended = new AbortController()
  readonly #calls = new Set<Promise<unknown>>()
  #tools: ReadonlyMap<string, Tool> = new Map()
  #isListWanted = false
  #isListing = false
  #closing: Promise<void> | undefined

  private constructor(options: McpClientOptions) {
    this.#options = options
    // Input that a server asks for in the middle of a call would have the call sent once more.
    this.#client = new Client({ name: 'veskbot-connector', version: '1.0.0' }, { capabilities: {}, inputRequired: { autoFulfill: false }, logger: {} })
    this.#client.onclose = () => {
      if (this.#ended.signal.aborted) return
      this.#ended.abort(new McpCallError('not_sent', 'The connection is closed.'))
      options.onClosed()
    }
    this.#client.setNotificationHandler('notifications/tools/list_changed', () => this.#listAgain())
  }

  static async open(options: McpClientOptions): Promise<McpClient> {
    const { transport, openTimeoutMs: timeout, signal } = options
    const made = new McpClient(options)
    try {
      await untilAborted(made.#client.connect(transport, { signal, timeout }), signal)
      const { tools } = await made.#client.listTools(undefined, { signal, timeout, cacheMode: 'refresh' })
      made.#take(tools)
      return made
    } catch (error) {
      made.#ended.abort(error)
      await transport.close().catch(() => {})
      throw signal.aborted ? signal.reason : error
    }
  }

  get tools(): readonly Tool[] {
    return [...this.#tools.values()]
  }

  get isOpen(): boolean {
    return !this.#ended.signal.aborted
  }

  /** Fails with an `McpCallError` that tells what reached the server. A result may still say that the tool failed. */
  async call(name: string, given: unknown, signal: AbortSignal): Promise<CallToolResult> {
    const work = this.#call(name, given, AbortSignal.any([signal, this.#ended.signal]))
    this.#calls.add(work)
    try {
      return await work
    } finally {
      this.#calls.delete(work)
    }
  }

  /** Stops what is under way, then closes the connection. */
  close(): Promise<void> {
    this.#closing ??= (async () => {
      this.#ended.abort(new McpCallError('not_sent', 'The connection is closed.'))
      await Promise.allSettled(this.#calls)
      await this.#client.close()
    })()
    return this.#closing
  }

  async #call(name: string, given: unknown, signal: AbortSignal): Promise<CallToolResult> {
    const tool = this.#tools.get(name)
    if (!tool) throw new McpCallError('not_sent', `The server has no tool named ${name}.`)
    const input = inputOf(tool, given)
    if (signal.aborted) throw new McpCallError('not_sent', 'The call was stopped before it was sent.', { cause: signal.reason })
    const { outputSchema, ...definition } = tool
    let result: CallToolResult
    try {
      const waiting = { signal, requestSignal: signal, timeout: CALL_MS, maxTotalTimeout: CALL_TOTAL_MS, resetTimeoutOnProgress: true, onprogress: () => {} }
      // Without its output's schema: the library would tell a wrong output as the server's own refusal.
      result = await this.#client.callTool({ name, arguments: input }, { ...waiting, toolDefinition: definition })
    } catch (error) {
      throw failureOf(error)
    }
    const fault = outputSchema && !result.isError ? faultIn(result.structuredContent, outputSchema) : undefined
    if (fault !== undefined) throw new McpCallError('invalid_result', `The tool’s answer isn’t what it promises: ${fault}`)
    return result
  }

  #take(tools: readonly Tool[]): void {
    const named = new Map(tools.map((tool) => [tool.name, tool]))
    if (named.size < tools.length) throw new Error('The server has two tools of one name.')
    this.#tools = named
  }

  /** Until the new list is there, the known tools stay. */
  #listAgain(): void {
    this.#isListWanted = true
    if (!this.#isListing) void this.#keepListing()
  }

  async #keepListing(): Promise<void> {
    const { signal } = this.#ended
    let pause = 0
    this.#isListing = true
    while (this.#isListWanted && !signal.aborted) {
      this.#isListWanted = false
      try {
        const { tools } = await this.#client.listTools(undefined, { signal, timeout: LIST_MS, cacheMode: 'refresh' })
        this.#take(tools)
        this.#options.onToolsChanged(tools)
      } catch {
        this.#isListWanted = true
      }
      pause = Math.min(Math.max(pause * 2, FIRST_PAUSE_MS), CALM_MS)
      await sleep(pause, signal).catch(() => {})
    }
    this.#isListing = false
  }
}

function inputOf({ inputSchema }: Tool, given: unknown): Record<string, unknown> {
  try {
    const input = normalizeToolArguments(given)
    const fault = faultIn(input, inputSchema)
    if (fault !== undefined) throw new Error(`tool arguments: ${fault}`)
    return input
  } catch (error) {
    throw new McpCallError('not_sent', error instanceof Error ? error.message : String(error), { cause: error })
  }
}

/** Whether somebody has to sign in: the server said so, or whoever renews the sign-in did. */
export function isUnauthorized(error: unknown): boolean {
  const seen = new Set<unknown>()
  for (let current = error; current instanceof Error && !seen.has(current); current = current.cause) {
    seen.add(current)
    if (current instanceof UnauthorizedError || current.name === 'ConnectorAuthenticationError') return true
    if (current instanceof SdkHttpError && (current.status === 401 || current.status === 403)) return true
  }
  return false
}

function failureOf(error: unknown): McpCallError {
  const options = { cause: error }
  if (isUnauthorized(error)) return new McpCallError('unauthorized', 'The server wants the person to sign in.', options)
  if (error instanceof ProtocolError) return new McpCallError('server_error', error.message, options)
  if (error instanceof SdkError && error.code === SdkErrorCode.NotConnected) return new McpCallError('not_sent', 'The connection is closed.', options)
  if (error instanceof SdkError && error.code === SdkErrorCode.InvalidResult) return new McpCallError('invalid_result', error.message, options)
  return new McpCallError('may_have_run', error instanceof Error ? error.message : String(error), options)
}
