import type { BackgroundPreferencesPatch } from '#contract/wire/preferences.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'

import type { BrainHost } from '../host/brainHost.types.ts'
import type { Logger } from '../log/logger.ts'
import { type PreferenceContext, applyBackgroundPreferences, applyLoginPolicy, quiesceLogin } from './backgroundPreferences.ts'
import type { LoginManager } from './login/loginManager.ts'
import type { OwnerState } from './ownerState.ts'

/** Changes the owner's preferences one after the other: each change builds on what the last one has stored. */
export class OwnerPreferences {
  readonly #state: OwnerState
  readonly #manager: LoginManager
  readonly #logger: Logger
  readonly #inOrder = createSerialQueue()
  #policyRan = false
  #refreshing: Promise<void> | undefined

  constructor(state: OwnerState, manager: LoginManager, logger: Logger) {
    this.#state = state
    this.#manager = manager
    this.#logger = logger
  }

  /** Asks the system anew whether it starts the owner at login: the person may have changed that there. */
  refresh(): Promise<void> {
    this.#refreshing ??= this.#refresh().finally(() => {
      this.#refreshing = undefined
    })
    return this.#refreshing
  }

  async #refresh(): Promise<void> {
    const known = this.#state.management
    const management = await this.#manager.query()
    // A change that was made meanwhile knows better.
    if (this.#state.management === known) this.#state.update({ management })
  }

  async change(patch: BackgroundPreferencesPatch, brain: BrainHost): Promise<void> {
    await this.#inOrder(async () => {
      this.#state.update(await applyBackgroundPreferences(this.#state.preferences, patch, this.#context(brain)))
    })
    this.#logger.info('audit background preferences changed')
  }

  /** Decides about the start at login, once in the owner's life. `defaulted` is called when that was switched on unasked. */
  runLoginPolicy(onboardingCompleted: boolean, brain: BrainHost, defaulted: () => void): void {
    if (this.#policyRan) return
    this.#policyRan = true
    this.#inOrder(async () => {
      const { defaulted: unasked, ...applied } = await applyLoginPolicy(this.#state.preferences, onboardingCompleted, this.#context(brain))
      this.#state.update(applied)
      if (!unasked) return
      this.#logger.info('audit background start-at-login default applied')
      defaulted()
    }).catch(() => this.#logger.warn('Background sign-in setup unavailable'))
  }

  /** When the person stops the service: see `quiesceLogin`. */
  quiesceLogin(): ReturnType<typeof quiesceLogin> {
    return this.#inOrder(() => quiesceLogin(this.#state.preferences, { platform: process.platform, manager: this.#manager }))
  }

  #context(brain: BrainHost): PreferenceContext {
    return { platform: process.platform, manager: this.#manager, write: (preferences) => brain.preferences(preferences) }
  }
}
