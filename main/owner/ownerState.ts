/*
 * Keeps the owner's changing state in one object and builds from it the record that clients are
 * given. Changes go through update, directly or by way of brainChanged, which first translates a
 * brain status; either way onChange fires, and a listener can then read the getters or ask for a
 * new record. The startup failure, phase and progress time are kept beside that object and join it
 * when the record is built.
 */
import type { IndependentBackgroundState, LoginManagement, OwnerLifecycle } from '#contract/wire/ownerState.ts'
import { type BackgroundPreferences, BackgroundPreferencesSchema, type ExitBehavior } from '#contract/wire/preferences.ts'
import type { BackgroundStatus, BrainStatus } from '#contract/wire/status.ts'
import { Emitter } from '#platform/base/event.ts'

import { canRunWithoutWindow } from './backgroundPreferences.ts'
import { unknownLoginManagement } from './login/loginManager.ts'

interface Changeable {
  lifecycle: OwnerLifecycle
  brainPhase: NonNullable<IndependentBackgroundState['brainPhase']>
  preferences: BackgroundPreferences
  management: LoginManagement
}

/** What the owner knows of itself and tells its clients. */
export class OwnerState {
  readonly #platform: NodeJS.Platform
  readonly #identity: { instance: string; version: string }
  readonly #startedAt = new Date().toISOString()
  readonly #change = new Emitter<void>()
  readonly onChange = this.#change.event
  #now: Changeable
  #startupFailure: BackgroundStatus['reason']
  #startupPhase: string | undefined
  #startupProgressAt: string | undefined

  constructor(platform: NodeJS.Platform, identity: { instance: string; version: string }) {
    this.#platform = platform
    this.#identity = identity
    this.#now = {
      lifecycle: 'starting',
      brainPhase: 'waking',
      preferences: BackgroundPreferencesSchema.parse({}),
      management: unknownLoginManagement(platform),
    }
  }

  get lifecycle(): OwnerLifecycle {
    return this.#now.lifecycle
  }

  get brainPhase(): Changeable['brainPhase'] {
    return this.#now.brainPhase
  }

  get preferences(): BackgroundPreferences {
    return this.#now.preferences
  }

  get management(): LoginManagement {
    return this.#now.management
  }

  /** Why no brain can start; stays for the owner's life. */
  get startupFailure(): BackgroundStatus['reason'] {
    return this.#startupFailure
  }

  /** Where nothing could bring a window back, the owner ends with the last one. */
  get effectiveExitBehavior(): ExitBehavior {
    return canRunWithoutWindow(this.#platform) ? this.preferences.exitBehavior : 'stop'
  }

  update(changes: Partial<Changeable>): void {
    // A new object takes the place of the old one; keys missing from the changes keep their
    // values.
    this.#now = { ...this.#now, ...changes }
    // Fires after the swap, so a listener reads the new state, and also when the new values equal
    // the old ones.
    this.#change.fire()
  }

  brainChanged(status: BrainStatus, failure: BackgroundStatus['reason']): void {
    // A failure outlasts later calls that bring none; only another failure replaces it.
    this.#startupFailure = failure ?? this.#startupFailure
    // Otherwise a later restart, which goes back to 'starting', would show the last phase of the
    // previous start.
    if (status === 'ready') this.#startupPhase = undefined
    // For example 'restarting' gives lifecycle 'starting' and phase 'waking', while 'failed' stays
    // 'failed' and gives 'unavailable'.
    this.update({
      lifecycle: status === 'restarting' ? 'starting' : status,
      brainPhase: status === 'ready' ? 'working' : status === 'failed' ? 'unavailable' : 'waking',
    })
  }

  /**
   * Fires no change, so the progress is seen when the next record is built.
   */
  brainProgressed(startupPhase: string): void {
    this.#startupPhase = startupPhase
    this.#startupProgressAt = new Date().toISOString()
  }

  record(clients: number): IndependentBackgroundState {
    return {
      ...this.#now,
      ...(this.startupFailure && { startupFailure: this.startupFailure }),
      ...(this.#startupPhase && this.lifecycle === 'starting' && { startupPhase: this.#startupPhase }),
      ...(this.#startupProgressAt && { startupProgressAt: this.#startupProgressAt }),
      backgroundTrayAvailable: canRunWithoutWindow(this.#platform),
      ...this.#identity,
      startedAt: this.#startedAt,
      effectiveExitBehavior: this.effectiveExitBehavior,
      clients,
    }
  }
}
