import { Emitter } from '../../base/event.ts'
import type { ShellPort } from '../api.ts'

/** Takes what a port posts: the other end in this process, or the wire to the process or page that holds it. */
export interface PortTarget {
  post(message: unknown): void
  close(): void
}

export function createChannel(): [Port, Port] {
  const first = new Port()
  const second = new Port()
  first.join(second)
  second.join(first)
  return [first, second]
}

export class Port implements ShellPort {
  readonly #message = new Emitter<unknown>()
  readonly #close = new Emitter<void>()
  readonly onMessage = this.#message.event
  readonly onClose = this.#close.event
  #target: PortTarget | undefined
  /** The other end, while both are in this process. */
  #other: Port | undefined
  #waiting: unknown[] = []
  #started = false
  #draining = false
  #closed = false
  #closedThere = false

  constructor(target?: PortTarget) {
    this.#target = target
  }

  join(other: Port): void {
    this.#other = other
    // Cloned as on every other way, so that neither side sees what the other does to its objects later.
    this.#target = { post: (message) => other.receive(structuredClone(message)), close: () => other.receiveClose() }
  }

  post(message: unknown): void {
    this.#target?.post(message)
  }

  start(): void {
    this.#started = true
    this.#drain()
  }

  close(): void {
    if (this.#closed) return
    const target = this.#target
    this.#end()
    target?.close()
  }

  receive(message: unknown): void {
    if (this.#closed) return
    this.#waiting.push(message)
    this.#drain()
  }

  receiveClose(): void {
    this.#closedThere = true
    this.#target = undefined
    this.#drain()
  }

  get unused(): boolean {
    return this.#other !== undefined && !this.#started && !this.#closed
  }

  /** Hands this end away, with what waits in it, and gives the end that stays: what `target`'s side posts goes there. */
  transfer(target: PortTarget): Port {
    const other = this.#other
    if (!other || !this.unused) throw new Error('Only the unused end of a channel can be handed away')
    for (const message of this.#waiting) target.post(message)
    if (this.#closedThere) target.close()
    else other.#target = target
    other.#other = undefined
    this.#end()
    return other
  }

  #drain(): void {
    const ready = this.#started || (this.#closedThere && this.#waiting.length === 0)
    if (!ready || this.#draining || this.#closed) return
    this.#draining = true
    queueMicrotask(() => {
      this.#deliver()
      this.#draining = false
    })
  }

  #deliver(): void {
    while (this.#waiting.length > 0) {
      const messages = this.#waiting
      this.#waiting = []
      for (const message of messages) {
        if (this.#closed) return
        this.#message.fire(message)
      }
    }
    if (!this.#closedThere || this.#closed) return
    this.#end()
    this.#close.fire()
  }

  #end(): void {
    this.#closed = true
    this.#target = undefined
    this.#waiting = []
  }
}
