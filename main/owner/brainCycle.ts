import type { BackgroundPreferences } from '#contract/wire/preferences.ts'
import type { BackgroundStatus, BrainStatus } from '#contract/wire/status.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import type { ShellChild } from '#platform/shell/api.ts'

import { startBrainHost } from '../host/brainHost.ts'
import type { BrainHost, BrainHostOptions } from '../host/brainHost.types.ts'
import type { Logger } from '../log/logger.ts'
import type { DescriptorReservation } from '../startup/reservation.ts'

type CycleHooks = 'bootstrapSignal' | 'beforeBootstrap' | 'onChild' | 'onStatus' | 'onReady' | 'onStartupProgress'

export interface BrainCycleOptions {
  reservation: DescriptorReservation
  /** Aborts when the owner is asked to stop. */
  signal: AbortSignal
  logger: Logger
  host: Omit<BrainHostOptions, CycleHooks>
  /** Whether a window is attached now. */
  connected: () => boolean
  preferences: (preferences: BackgroundPreferences) => void
  status: (status: BrainStatus, reason?: BackgroundStatus['reason']) => void
  startupProgress: (phase: string) => void
}

const STALL_MS = 90_000
const LAUNCH_MS = 600_000

/**
 * One brain at a time, and never two on one data folder: a brain's process is published before it may touch the data,
 * and the next one starts only when that very process was seen to exit.
 */
export class BrainCycle {
  readonly #options: BrainCycleOptions
  readonly #clientChanges = createSerialQueue()
  readonly #exited = new Set<number>()
  #host: BrainHost | undefined
  #child: ShellChild | undefined
  /** Raised with everything that makes work for the brain of before pointless. */
  #generation = 0
  #retiring = false
  #recovery: { child: ShellChild; done: Promise<void> } | undefined

  constructor(options: BrainCycleOptions) {
    this.#options = options
  }

  get host(): BrainHost | undefined {
    return this.#host
  }

  /** Resolves when the brain is ready and knows whether a window is attached. */
  async launch(): Promise<void> {
    const { signal, reservation, host } = this.#options
    signal.throwIfAborted()
    if (this.#host || this.#child || reservation.descriptor.utilityPid !== null) throw new Error('background_writer_still_owned')
    this.#retiring = false
    const outcome = Promise.withResolvers<void>()
    const fail = (reason: string): void => outcome.reject(new Error(reason))
    const stall = watchForStall(() => fail('background_launch_cancelled'))
    const onStop = (): void => outcome.reject(signal.reason)
    signal.addEventListener('abort', onStop, { once: true })
    try {
      this.#host = startBrainHost({
        ...host,
        bootstrapSignal: signal,
        onChild: (child) => this.#adopt(child),
        beforeBootstrap: (pid) => this.#publish(pid),
        onStatus: (status, reason) => {
          // It is ready when the owner has told it what it must know.
          if (status === 'ready') return
          this.#generation++
          this.#options.status(status, reason)
          if (status === 'failed') fail('background_launch_failed')
        },
        onStartupProgress: (phase) => {
          stall.progress()
          this.#options.startupProgress(phase)
        },
        onReady: () => this.#onReady(outcome.resolve, fail),
      })
      await outcome.promise
    } finally {
      stall.stop()
      signal.removeEventListener('abort', onStop)
    }
  }

  /** Resolves when the brain has certainly ended. */
  async retire(): Promise<void> {
    const { reservation } = this.#options
    this.#retiring = true
    this.#generation++
    await this.#host?.stop()
    await this.#clientChanges(async () => {})
    await this.#recovery?.done
    // Where the record can't be written, as on a full disk, it is enough to have seen the brain exit.
    await this.#clearExited().catch(() => this.#options.logger.warn('Exited utility PID stays on record'))
    const { utilityPid } = reservation.descriptor
    if (this.#child || (utilityPid !== null && !this.#exited.has(utilityPid))) throw new Error('background_utility_exit_unconfirmed')
    this.#host = undefined
  }

  /** Tells the brain whether a window is attached; `accepted` runs when it has taken that in. */
  desktopClient(connected: boolean, accepted?: () => void): Promise<void> {
    return this.#clientChanges(async () => {
      if (!this.#host) throw new Error('background_brain_unavailable')
      const assertCurrent = this.#guard()
      await this.#host.desktopClient(connected)
      assertCurrent()
      accepted?.()
    })
  }

  #adopt(child: ShellChild): void {
    this.#generation++
    this.#child = child
    child.onExit(() => {
      if (child.pid !== undefined) this.#exited.add(child.pid)
      if (this.#child === child) {
        this.#generation++
        this.#child = undefined
      }
      this.#clearExited().catch(() => this.#options.logger.error('Exited utility PID publication failed; claim retained'))
    })
  }

  async #publish(pid: number): Promise<void> {
    const { signal, reservation } = this.#options
    await this.#clearExited()
    signal.throwIfAborted()
    await reservation.utility(pid)
    signal.throwIfAborted()
  }

  async #clearExited(): Promise<void> {
    for (const pid of this.#exited) {
      await this.#options.reservation.clearUtility(pid)
      this.#exited.delete(pid)
    }
  }

  #onReady(launched: () => void, failed: (reason: string) => void): void {
    const child = this.#child
    if (!child || this.#retiring || this.#options.signal.aborted || this.#recovery?.child === child) return
    const assertCurrent = this.#guard()
    const done = this.#recover(assertCurrent)
      .then(launched, (error: unknown) => {
        try {
          assertCurrent()
        } catch {
          return
        }
        const reason = error instanceof Error ? error.name : typeof error
        this.#options.logger.error({ module: 'startup', event: 'interactive_recovery_failed', reason })
        this.#options.status('failed')
        failed('background_recovery_failed')
      })
      .finally(() => {
        if (this.#recovery?.child === child) this.#recovery = undefined
      })
    this.#recovery = { child, done }
  }

  /** What a fresh brain and the owner must tell each other, after the first start and after each crash. */
  async #recover(assertCurrent: () => void): Promise<void> {
    const startedAt = performance.now()
    const host = this.#host
    if (!host) throw new Error('background_brain_unavailable')
    const preferences = await host.preferences()
    assertCurrent()
    this.#options.preferences(preferences)
    await this.#clientChanges(async () => {
      assertCurrent()
      await host.desktopClient(this.#options.connected())
    })
    assertCurrent()
    this.#options.status('ready')
    const now = performance.now()
    const clientSyncMs = Math.round(now - startedAt)
    this.#options.logger.info({ module: 'startup', event: 'owner_ready', clientSyncMs, sinceProcessMs: Math.round(now) })
  }

  /** Fails from the moment on at which the brain of now is no longer the one to talk to. */
  #guard(): () => void {
    const { signal } = this.#options
    const generation = this.#generation
    return () => {
      signal.throwIfAborted()
      if (generation !== this.#generation || this.#retiring) throw new Error('background_recovery_stale')
    }
  }
}

/** Gives a start up that shows no progress, or takes for ever. */
function watchForStall(onStall: () => void): { progress: () => void; stop: () => void } {
  const end = performance.now() + LAUNCH_MS
  let timer = setTimeout(onStall, STALL_MS)
  return {
    progress() {
      clearTimeout(timer)
      timer = setTimeout(onStall, Math.max(0, Math.min(STALL_MS, end - performance.now())))
    },
    stop: () => clearTimeout(timer),
  }
}
