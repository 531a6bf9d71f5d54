import { RpcError } from '#contract/rpc/errors.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { IndependentBackgroundStateSchema } from '#contract/wire/ownerState.ts'
import { Emitter } from '#platform/base/event.ts'

import { type BackgroundConnection, connectBackground } from '../startup/connection.ts'
import { createStartupWake } from '../startup/startupWake.ts'

export interface ConnectionHooks {
  receive: (message: BackgroundWire) => void
  closed: () => void
}

type OpenConnection = (hooks: ConnectionHooks, signal: AbortSignal) => Promise<BackgroundConnection>

export interface Repair {
  /** After each try in vain, with whether a later one may do without a person's help. */
  waiting: (hopeful: boolean) => void
  /** Still belongs to the repair. */
  attached: (signal: AbortSignal) => Promise<void>
}

const FIRST_RETRY_MS = 100
const MAX_RETRY_MS = 2000
/** For so long, an owner that has gone may be about to come back. */
const ABSENCE_MS = 3000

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
  readonly #wake = createStartupWake()
  #nextTry: OpenConnection | undefined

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
  async connect(open: OpenConnection, signal: AbortSignal): Promise<void> {
    this.close()
    await this.#open(open, signal)
    this.#disconnected = false
  }

  /** Looks for the owner, or the next one, until it has attached to it. A running repair is joined. Starts no owner. */
  repair(repair: Repair, outer?: AbortSignal): Promise<void> {
    if (this.#repair) return this.#repair.done
    const abort = new AbortController()
    const done = this.#reattach(repair, outer ? AbortSignal.any([abort.signal, outer]) : abort.signal).finally(() => {
      this.#repair = undefined
    })
    this.#repair = { done, abort }
    return done
  }

  /** Lets the running repair try this way next, and at once. */
  tryNext(open: OpenConnection): void {
    this.#nextTry = open
    this.#wake.notify()
  }

  /** Ends a running repair and resolves when it has ended. */
  async stopRepair(): Promise<void> {
    this.#nextTry = undefined
    this.#repair?.abort.abort()
    await this.#repair?.done.catch(() => {})
  }

  close(): void {
    const connection = this.#connection
    this.#connection = undefined
    connection?.close()
  }

  async #reattach({ waiting, attached }: Repair, signal: AbortSignal): Promise<void> {
    let connection: BackgroundConnection | undefined
    let seenAt = performance.now()
    for (let pause = FIRST_RETRY_MS; ; pause = Math.min(pause * 2, MAX_RETRY_MS)) {
      try {
        connection ??= await this.#openNext(signal)
        await connection.control({ type: 'attach' }, signal)
        this.#disconnected = false
        this.#nextTry = undefined
        return await attached(signal)
      } catch (error) {
        this.#disconnected = true
        // An owner that is still starting refuses, and tells when it no longer does.
        const refused = error instanceof RpcError
        if (refused) seenAt = performance.now()
        if (!refused || signal.aborted) {
          connection?.close()
          connection = undefined
        }
        signal.throwIfAborted()
      }
      const gone = performance.now() - seenAt >= ABSENCE_MS
      // A way that somebody asked for meanwhile is yet to be tried.
      waiting(connection ? !(await hasFailed(connection, signal)) : this.#nextTry !== undefined || !gone)
      await this.#wake.wait(pause, signal)
    }
  }

  #openNext(signal: AbortSignal): Promise<BackgroundConnection> {
    const find: OpenConnection = (hooks) => connectBackground({ dataDir: this.#dataDir, version: this.#version, ...hooks, signal })
    const open = this.#nextTry ?? find
    this.#nextTry = undefined
    return this.#open(open, signal)
  }

  /** A connection tells its messages and its loss only from when it has become the current one until it is replaced. */
  async #open(open: OpenConnection, signal: AbortSignal): Promise<BackgroundConnection> {
    let own: BackgroundConnection | undefined
    const isCurrent = (): boolean => own !== undefined && own === this.#connection
    own = await open({
      receive: (message) => {
        if (!isCurrent()) return
        if (message.kind === 'status') this.#wake.notify()
        this.#message.fire(message)
      },
      closed: () => {
        if (!isCurrent() || this.#disconnected) return
        this.#disconnected = true
        this.#lost.fire()
      },
    }, signal)
    this.#connection = own
    return own
  }
}

/** An owner whose brain has given up goes on refusing, and says so only to those who ask. */
async function hasFailed(connection: BackgroundConnection, signal: AbortSignal): Promise<boolean> {
  const state = await connection.control({ type: 'state' }, signal).catch(() => undefined)
  return IndependentBackgroundStateSchema.safeParse(state).data?.lifecycle === 'failed'
}
