import { randomUUID } from 'node:crypto'

import type { KeepAwakeLease, KeepAwakeRequest, PowerEventKind, PowerSupply, RoutineControl } from '#contract/routines/power.ts'
import { TrayUpdateSchema, type TrayUpdate } from '#contract/routines/tray.ts'
import { Disposables } from '#platform/base/disposables.ts'
import { sleep } from '#platform/base/wait.ts'
import type { ShellPower } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import { linuxPower } from './linuxPower.ts'
import { DEFAULT_WAITING_LIMIT_MS, PowerLease, staleEpoch } from './powerLease.ts'

const ACTIVITY_INTERVAL_MS = 3_600_000
const POLL_INTERVAL_MS = 5_000
const POLL_TIMEOUT_MS = 2_000

export interface RoutineHostOptions {
  readonly platform: NodeJS.Platform
  readonly power: ShellPower
  readonly logger: Logger
  /** Hands a signal to the brain, or keeps it until there is one. */
  send(control: RoutineControl): void
  /** Shows the routines' state; null once no brain stands behind it. */
  tray(update: TrayUpdate | null): void
}

/**
 * Gathers what decides whether a routine may run: power, sleep, screen lock and the person's presence. Only the launch of
 * the brain that was bound last may keep the computer awake or fill the tray.
 */
export class RoutineHost {
  readonly #options: RoutineHostOptions
  readonly #lease: PowerLease
  readonly #listeners = new Disposables()
  readonly #stopped = new AbortController()
  #polling: Promise<void> | undefined
  #supply: PowerSupply = 'unknown'
  #epoch: number | undefined
  #lastActivity: string | undefined
  #activitySentAt = -Infinity

  constructor(options: RoutineHostOptions) {
    this.#options = options
    const { power, platform, logger } = options
    this.#lease = new PowerLease({
      blocker: power,
      changed: () => this.#sendSnapshot(),
      warn: () => logger.warn('power blocker request unavailable'),
    })
    this.#listeners.add(
      power.onSuspend(() => this.#powerEvent('suspend')),
      power.onResume(() => this.#powerEvent('resume')),
      power.onLock(() => this.#powerEvent('lock-screen')),
      power.onUnlock(() => this.#powerEvent('unlock-screen')),
      power.onAc(() => this.#powerEvent('on-ac')),
      power.onBattery(() => this.#powerEvent('on-battery')),
    )
    if (platform === 'linux') this.#polling = this.#poll()
    else this.#setSupply(askSupply(power))
  }

  get powerSupply(): PowerSupply {
    return this.#supply
  }

  /** The person has turned to the interface. */
  focused(at = new Date().toISOString()): void {
    if (this.#stopped.signal.aborted) return
    this.#lastActivity = at
    const now = performance.now()
    if (now - this.#activitySentAt < ACTIVITY_INTERVAL_MS) return
    this.#activitySentAt = now
    this.#options.send({ type: 'ui-active', at })
  }

  /** The last turn to the interface, for a brain that is about to end. */
  activity(): RoutineControl | undefined {
    return this.#lastActivity === undefined ? undefined : { type: 'ui-active', at: this.#lastActivity }
  }

  begin(epoch: number): void {
    this.#epoch = undefined
    this.#lease.begin(epoch)
    this.#lease.waitingLimit(DEFAULT_WAITING_LIMIT_MS)
    this.#lease.supply(this.#supply)
    this.#epoch = epoch
  }

  /** The brain of this launch takes signals now. */
  ready(): void {
    this.#sendSnapshot()
    const activity = this.activity()
    if (activity) this.#options.send(activity)
  }

  end(): void {
    this.#epoch = undefined
    this.#lease.end()
    this.#options.tray(null)
  }

  keepAwake(epoch: number, request: KeepAwakeRequest): KeepAwakeLease {
    this.#refuseStale(epoch)
    return this.#lease.request(epoch, request)
  }

  updateTray(epoch: number, update: TrayUpdate): void {
    this.#refuseStale(epoch)
    this.#options.tray(TrayUpdateSchema.parse(update))
  }

  async stop(): Promise<void> {
    this.#stopped.abort()
    this.#epoch = undefined
    this.#lease.end()
    this.#listeners.dispose()
    await this.#polling
  }

  #refuseStale(epoch: number): void {
    if (this.#stopped.signal.aborted || epoch !== this.#epoch) throw staleEpoch()
  }

  #setSupply(supply: PowerSupply): void {
    this.#supply = supply
    this.#lease.supply(supply)
  }

  #powerEvent(kind: PowerEventKind): void {
    if (kind === 'on-ac') this.#setSupply('ac')
    if (kind === 'on-battery') this.#setSupply('battery')
    if (kind === 'suspend') this.#lease.end()
    if (kind === 'resume' && this.#epoch !== undefined) {
      this.#lease.begin(this.#epoch)
      this.#lease.supply(this.#supply)
    }
    const event = { id: randomUUID(), kind, at: new Date().toISOString() }
    this.#options.send({ type: 'power-event', event, supply: this.#supply })
  }

  #sendSnapshot(): void {
    if (this.#epoch === undefined) return
    const { status: keepAwake } = this.#lease
    this.#options.send({ type: 'power-snapshot', supply: this.#supply, keepAwake, at: new Date().toISOString() })
  }

  /** Linux has no event for a change of supply that every desktop sends. */
  async #poll(): Promise<void> {
    const { signal } = this.#stopped
    while (!signal.aborted) {
      let supply: PowerSupply = 'unknown'
      try {
        supply = await linuxPower(AbortSignal.any([signal, AbortSignal.timeout(POLL_TIMEOUT_MS)]))
      } catch {
        // Unreadable now, and asked again soon.
      }
      if (signal.aborted) return
      this.#polled(supply)
      await sleep(POLL_INTERVAL_MS, signal).catch(() => {})
    }
  }

  #polled(supply: PowerSupply): void {
    const changed = supply !== this.#supply
    this.#setSupply(supply)
    if (!changed || this.#epoch === undefined) return
    if (supply === 'unknown') this.#sendSnapshot()
    else this.#powerEvent(supply === 'ac' ? 'on-ac' : 'on-battery')
  }
}

function askSupply(power: ShellPower): PowerSupply {
  try {
    return power.isOnBattery() ? 'battery' : 'ac'
  } catch {
    return 'unknown'
  }
}
