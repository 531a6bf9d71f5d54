import { untilAborted } from '#platform/base/wait.ts'
import type { McpClient } from '#platform/mcp/client.ts'

/** A server that nobody has needed for so long is stopped, and starts again with the next call. */
const IDLE_MS = 15 * 60_000

type Open = (signal: AbortSignal) => Promise<McpClient>

/** The running server of one connection: started once for all who need it, and stopped when nobody does. */
export class LiveConnection {
  readonly #open: Open
  readonly #onChange: () => void
  #opening: Promise<McpClient> | undefined
  #client: McpClient | undefined
  #ending = new AbortController()
  #stopping: Promise<void> | undefined
  #uses = 0
  #idle: NodeJS.Timeout | undefined

  constructor(open: Open, onChange: () => void) {
    this.#open = open
    this.#onChange = onChange
  }

  get state(): 'starting' | 'ready' | 'stopping' | 'idle' {
    if (this.#stopping) return 'stopping'
    if (this.#opening) return 'starting'
    return this.#client?.isOpen ? 'ready' : 'idle'
  }

  /** Starts the server if it doesn't run. Whoever gives up waiting leaves the start to the others. */
  async start(signal: AbortSignal): Promise<McpClient> {
    while (this.#stopping) await untilAborted(this.#stopping, signal)
    if (this.#client?.isOpen) return this.#client
    return untilAborted((this.#opening ??= this.#connect()), signal)
  }

  /** Keeps the server from being stopped for want of work. */
  async use<Result>(signal: AbortSignal, work: (client: McpClient) => Promise<Result>): Promise<Result> {
    this.#uses++
    clearTimeout(this.#idle)
    try {
      return await work(await this.start(signal))
    } finally {
      this.#uses--
      this.#rest()
    }
  }

  /** Ends the server, or its start. */
  stop(): Promise<void> {
    this.#stopping ??= this.#end().finally(() => {
      this.#stopping = undefined
      this.#onChange()
    })
    this.#onChange()
    return this.#stopping
  }

  async #connect(): Promise<McpClient> {
    this.#ending = new AbortController()
    const { signal } = this.#ending
    try {
      const client = await this.#open(signal)
      if (signal.aborted) {
        await client.close()
        signal.throwIfAborted()
      }
      this.#client = client
      this.#rest()
      return client
    } finally {
      this.#opening = undefined
      this.#onChange()
    }
  }

  async #end(): Promise<void> {
    clearTimeout(this.#idle)
    const { signal } = this.#ending
    if (!signal.aborted) this.#ending.abort(new DOMException('The connection was stopped.', 'AbortError'))
    await this.#opening?.catch(() => {})
    await this.#client?.close().catch(() => {})
    this.#client = undefined
  }

  #rest(): void {
    clearTimeout(this.#idle)
    if (this.#uses === 0 && this.#client) this.#idle = setTimeout(() => void this.stop(), IDLE_MS).unref()
  }
}

