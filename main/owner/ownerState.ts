import type { IndependentBackgroundState, OwnerLifecycle } from '#contract/wire/ownerState.ts'
import { type BackgroundPreferences, BackgroundPreferencesSchema, type ExitBehavior } from '#contract/wire/preferences.ts'
import type { BackgroundStatus, BrainStatus } from '#contract/wire/status.ts'

import { canRunWithoutWindow } from './backgroundPreferences.ts'
import { unknownLoginManagement } from './loginManager.ts'

/** What the owner knows of itself and tells its clients. */
export class OwnerState {
  readonly #platform: NodeJS.Platform
  readonly #identity: { instance: string; version: string }
  readonly #startedAt = new Date().toISOString()
  lifecycle: OwnerLifecycle = 'starting'
  preferences: BackgroundPreferences = BackgroundPreferencesSchema.parse({})
  management: IndependentBackgroundState['management']
  /** Why no brain can start; stays for the owner's life. */
  startupFailure: BackgroundStatus['reason']
  #brainPhase: IndependentBackgroundState['brainPhase'] = 'waking'
  #progress: { startupPhase: string; startupProgressAt: string } | undefined

  constructor(platform: NodeJS.Platform, identity: { instance: string; version: string }) {
    this.#platform = platform
    this.#identity = identity
    this.management = unknownLoginManagement(platform)
  }

  /** Where nothing could bring a window back, the owner ends with the last one. */
  get effectiveExitBehavior(): ExitBehavior {
    return canRunWithoutWindow(this.#platform) ? this.preferences.exitBehavior : 'stop'
  }

  brainChanged(status: BrainStatus, failure: BackgroundStatus['reason']): void {
    this.startupFailure = failure ?? this.startupFailure
    this.lifecycle = status === 'restarting' ? 'starting' : status
    this.#brainPhase = status === 'ready' ? 'working' : status === 'failed' ? 'unavailable' : 'waking'
  }

  brainProgressed(startupPhase: string): void {
    this.#progress = { startupPhase, startupProgressAt: new Date().toISOString() }
  }

  record(clients: number): IndependentBackgroundState {
    const { startupPhase, startupProgressAt } = this.#progress ?? {}
    return {
      lifecycle: this.lifecycle,
      brainPhase: this.#brainPhase,
      ...(this.startupFailure && { startupFailure: this.startupFailure }),
      ...(startupPhase && this.lifecycle === 'starting' && { startupPhase }),
      ...(startupProgressAt && { startupProgressAt }),
      backgroundTrayAvailable: canRunWithoutWindow(this.#platform),
      ...this.#identity,
      startedAt: this.#startedAt,
      preferences: this.preferences,
      effectiveExitBehavior: this.effectiveExitBehavior,
      clients,
      management: this.management,
    }
  }
}
