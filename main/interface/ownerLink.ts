import { RpcError } from '#contract/rpc/errors.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { Emitter } from '#platform/base/event.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { sleep } from '#platform/base/wait.ts'

import { type BackgroundConnection, connectBackground } from '../startup/connection.ts'

type OpenConnection = (hooks: ConnectionHooks) => Promise<BackgroundConnection>

export interface ConnectionHooks {
  receive: (message: BackgroundWire) => void
  closed: () => void
}

const FIRST_RETRY_MS = 100
const MAX_RETRY_MS = 2000

/** The interface's way to the owner across lost connections: only the current connection can change anything. */
export class OwnerLink {
  readonly #dataDir: string
  readonly #version: string
  readonly #message = new Emitter<BackgroundWire>()
  readonly #lost = new Emitter<void>()
  readonly onMessage = this.#message.event
  readonly onLost = this.#lost.event
  #connection: BackgroundConnection | undefined
  #disconnected = false
  #repair: { done: Promise<void>; abort: AbortController } | undefined

  constructor(dataDir: string, version: string) {
    this.#dataDir = dataDir
    this.#version = version
  }

  /** Fails while there never was a connection. */
  get connection(): BackgroundConnection {
    if (!this.#connection) throw new Error('background_disconnected')
    return this.#connection
  }

  /** The connection has closed and no other is attached yet. */
  get disconnected(): boolean {
    return this.#disconnected
  }

  readonly send = (message: BackgroundWire): void => this.connection.send(message)

  readonly control = async (control: BackgroundControl, signal?: AbortSignal): Promise<unknown> =>
    await this.connection.control(control, signal)

  /** Takes the connection that `open` makes in place of the current one. */
  async connect(open: OpenConnection): Promise<void> {
    this.close()
    await this.#open(open)
    this.#disconnected = false
  }

  /** Finds the owner again, or a new one, and attaches to it; `attached` still belongs to the repair. Starts no owner. */
  repair(attached: (signal: AbortSignal) => Promise<void>, outer?: AbortSignal): Promise<void> {
    if (this.#repair) return this.#repair.done
    const abort = new AbortController()
    const done = this.#reattach(attached, outer ? AbortSignal.any([abort.signal, outer]) : abort.signal).finally(() => {
      this.#repair = undefined
    })
    this.#repair = { done, abort }
    return done
  }

  /** Ends a running repair and resolves when it has ended. */
  async stopRepair(): Promise<void> {
    this.#repair?.abort.abort()
    await this.#repair?.done.catch(() => {})
  }

  close(): void {
    const connection = this.#connection
    this.#connection = undefined
    connection?.close()
  }

  async #reattach(attached: (signal: AbortSignal) => Promise<void>, signal: AbortSignal): Promise<void> {
    for (let pause = FIRST_RETRY_MS; ; pause = Math.min(pause * 2, MAX_RETRY_MS)) {
      let candidate: BackgroundConnection | undefined
      try {
        candidate = await this.#open((hooks) => connectBackground({ dataDir: this.#dataDir, version: this.#version, ...hooks, signal }))
        await candidate.control({ type: 'attach' }, signal)
        this.#disconnected = false
        return await attached(signal)
      } catch (error) {
        candidate?.close()
        if (signal.aborted || !this.#disconnected || !isNotThereYet(error)) throw error
        await sleep(pause, signal)
      }
    }
  }

  /** A connection tells its messages and its loss only from when it has become the current one until it is replaced. */
  async #open(open: OpenConnection): Promise<BackgroundConnection> {
    let own: BackgroundConnection | undefined
    const isCurrent = (): boolean => own !== undefined && own === this.#connection
    own = await open({
      receive: (message) => {
        if (isCurrent()) this.#message.fire(message)
      },
      closed: () => {
        if (!isCurrent() || this.#disconnected) return
        this.#disconnected = true
        this.#lost.fire()
      },
    })
    this.#connection = own
    return own
  }
}

/** No owner has come, or one that still starts and takes no window yet. */
function isNotThereYet(error: unknown): boolean {
  const code = errorCode(error)
  return code === 'ENOENT' || code === 'ECONNREFUSED' || error instanceof RpcError
}
