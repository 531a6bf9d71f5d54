import type { SerialQueue } from '#platform/base/serialQueue.ts'

import type { Logger } from '../log/logger.ts'
import { createBackgroundClientLifetime } from './clientLifetime.ts'
import { createFirstClientGrace } from './firstClientGrace.ts'
import type { OwnerState } from './ownerState.ts'
import type { ControlClient } from './server/client.ts'

export interface OwnerClientsOptions {
  state: OwnerState
  logger: Logger
  /** An interface started the owner, and so means to attach. */
  launchedByInterface: boolean
  launcherPid?: number | undefined
  inOrder: SerialQueue
  /** Tells the brain that no window is left. */
  drain: () => Promise<void>
  stop: (reason: 'gui_exit' | 'startup_no_client') => Promise<void>
  /** A window has come, or has gone for good. */
  changed: () => void
  /** The person has come to a window, or left it. */
  focusChanged: () => void
}

const GUI_GRACE_MS = 180_000
const GRACE_MS = 30_000

/** The windows that are attached, and what follows when they come, go, or never come. */
export class OwnerClients {
  readonly #options: OwnerClientsOptions
  readonly #lifetime
  readonly #grace
  /** The client whose window the person looks at. */
  #focused: string | undefined

  constructor(options: OwnerClientsOptions) {
    const { state, logger, launchedByInterface, drain, stop } = options
    this.#options = options
    this.#lifetime = createBackgroundClientLifetime({
      effectiveStop: () => state.effectiveExitBehavior === 'stop',
      drain,
      stop: () => stop('gui_exit'),
      failed: () => logger.warn('GUI exit/drain unconfirmed; writer retained until actual stop'),
    })
    this.#grace = createFirstClientGrace(launchedByInterface ? GUI_GRACE_MS : GRACE_MS, () => this.#onUnused())
  }

  get attached(): number {
    return this.#lifetime.size
  }

  get inForeground(): boolean {
    return this.#focused !== undefined
  }

  /** From now on the owner waits for a first window; one that started at login, as it should, waits without end. */
  expect(): void {
    const { launchedByInterface, launcherPid, state } = this.#options
    if (launchedByInterface || !state.preferences.startAtLogin) this.#grace.arm()
    // Whoever quits before the owner could hear of them must not leave it behind.
    if (launcherPid !== undefined && this.attached === 0) void this.#lifetime.disconnected('', launcherPid)
  }

  polled(): void {
    this.#grace.polled()
  }

  attach({ id, pid, closed }: ControlClient): void {
    this.#lifetime.attach(id)
    this.#grace.dispose()
    this.#options.changed()
    // It may have gone while the brain was told of it.
    if (closed) void this.disconnected(id, pid).catch(() => {})
  }

  async detach({ id }: ControlClient, stop: boolean): Promise<void> {
    this.blur(id)
    await this.#lifetime.detach(id, stop).finally(this.#options.changed)
  }

  /** The connection broke. Its window counts as gone when it hasn't come back in time. */
  async disconnected(id: string, pid: number): Promise<void> {
    this.blur(id)
    await this.#lifetime.disconnected(id, pid).finally(this.#options.changed)
  }

  focus(id: string): void {
    this.#focused = id
    this.#options.focusChanged()
  }

  blur(id: string): void {
    if (this.#focused !== id) return
    this.#focused = undefined
    this.#options.focusChanged()
  }

  dispose(): void {
    this.#grace.dispose()
    this.#lifetime.dispose()
  }

  #onUnused(): void {
    const { inOrder, state, stop } = this.#options
    void inOrder(async () => {
      const unused = this.attached === 0 && state.lifecycle === 'ready' && state.effectiveExitBehavior === 'stop'
      // Not awaited: the stop itself may need the order of controls to go on.
      if (unused) stop('startup_no_client').catch(() => {})
    })
  }
}
