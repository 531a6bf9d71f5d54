/*
 * Each command goes out with a fresh number, and a promise waits under that number until a reply
 * bears it. A message without a number is an event and goes to the session it names. A session has
 * no connection of its own: it sends through a function it was given and keeps its listeners by
 * event name. When either stream fails or closes, whatever still waits is rejected, and the end is
 * told once.
 */
import type { Readable, Writable } from 'node:stream'

import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

import { Emitter, type Event } from '../../base/event.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/**
 * The method is kept so that an error can name the command that met it.
 */
interface Pending {
  resolve: (result: unknown) => void
  reject: (error: Error) => void
  method: string
}

interface Incoming {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

/** Speaks Chromium's DevTools protocol over its pipe: JSON messages, each ended by a zero byte. */
export class DevTools {
  readonly #output: Writable
  readonly #pending = new Map<number, Pending>()
  readonly #sessions = new Map<string, Session>()
  readonly #closed = new Emitter<void>()
  readonly onClose: Event<void> = this.#closed.event
  /** The session of the browser itself, not of a page. */
  readonly browser: Session
  #next = 1
  #open = true
  /**
   * Pieces of a message whose closing zero byte has not come yet.
   */
  #parts: Buffer[] = []

  constructor(output: Writable, input: Readable) {
    this.#output = output
    this.browser = this.session('')
    input.on('data', (chunk: Buffer) => this.#read(chunk))
    for (const stream of [input, output]) {
      stream.on('error', () => this.#close())
      stream.on('close', () => this.#close())
    }
  }

  /** The session of an attached target. */
  session(id: string): Session {
    const known = this.#sessions.get(id)
    if (known) return known
    // The id is bound here, so a session never has to know which target it stands for.
    const session = new Session((method, params) => this.#send(id, method, params))
    this.#sessions.set(id, session)
    return session
  }

  /** Forgets a session whose target is gone. */
  endSession(id: string): void {
    // Later events under this id are dropped, while replies still arrive, since they are found by
    // number alone. Asking for the same id again makes a new session without listeners.
    this.#sessions.delete(id)
  }

  #send(sessionId: string, method: string, params: unknown): Promise<unknown> {
    if (!this.#open) return Promise.reject(new Error(`Chromium has ended, before ${method}`))
    const id = this.#next++
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    this.#pending.set(id, { resolve, reject, method })
    this.#output.write(`${JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) })}\0`)
    return promise
  }

  /**
   * Chunks end anywhere. From `{}\0{"i` the first message `{}` is taken, `start` becomes 3, and
   * the other four bytes wait in `#parts` for the next chunk.
   */
  #read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#parts.push(chunk.subarray(start, end))
      // A single piece lies wholly in this chunk and is decoded in place. Several are joined as
      // bytes first, because a character may be split between two chunks.
      const message = this.#parts.length === 1 ? chunk.toString('utf8', start, end) : Buffer.concat(this.#parts).toString()
      this.#parts = []
      start = end + 1
      this.#receive(JSON.parse(message) as Incoming)
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start))
  }

  #receive(message: Incoming): void {
    if (message.id === undefined) {
      if (message.method) this.#sessions.get(message.sessionId ?? '')?.receive(message.method, message.params)
      return
    }
    const pending = this.#pending.get(message.id)
    this.#pending.delete(message.id)
    if (message.error) pending?.reject(new Error(`${pending.method}: ${message.error.message}`))
    else pending?.resolve(message.result)
  }

  #close(): void {
    // Two streams with two events each lead here, often for the same end.
    if (!this.#open) return
    // Comes before the listeners are told, so that a command sent by one of them is refused and
    // doesn't wait for ever.
    this.#open = false
    for (const { reject, method } of this.#pending.values()) reject(new Error(`Chromium has ended, during ${method}`))
    this.#pending.clear()
    this.#closed.fire()
  }
}

/** Commands to one target and its events. The protocol's own types say what each carries. */
export class Session {
  readonly #send: (method: string, params: unknown) => Promise<unknown>
  readonly #events = new Map<string, Emitter<unknown>>()

  constructor(send: (method: string, params: unknown) => Promise<unknown>) {
    this.#send = send
  }

  send<M extends keyof Commands>(method: M, ...[params]: Commands[M]['paramsType']): Promise<Commands[M]['returnType']> {
    return this.#send(method, params) as Promise<Commands[M]['returnType']>
  }

  /** Sends a command whose failure only says that its target is gone, which events tell too. */
  tell<M extends keyof Commands>(method: M, ...[params]: Commands[M]['paramsType']): void {
    this.#send(method, params).catch(() => {})
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): () => void {
    let emitter = this.#events.get(event)
    // An emitter exists only once somebody has listened, so `receive` drops events that nobody
    // asked for.
    if (!emitter) this.#events.set(event, (emitter = new Emitter()))
    return emitter.event((params) => listener(params as Events[E][0]))
  }

  receive(event: string, params: unknown): void {
    this.#events.get(event)?.fire(params)
  }
}
