import { IndependentBackgroundMethods } from '#contract/desktop/background.ts'
import type { MainBridge } from '#contract/desktop/bridge.ts'
import type { IndependentBackgroundState } from '#contract/wire/ownerState.ts'
import type { BackgroundPreferencesPatch } from '#contract/wire/preferences.ts'

import { Store } from '../base/stores/store.ts'
import { waitRpc } from '../base/waitRpc.ts'

const POLL_MS = 5_000
const REQUEST_MS = 30_000

export interface BackgroundService {
  /** As the service told it last; nothing when that may no longer be so. */
  state?: IndependentBackgroundState | undefined
  saving: boolean
  /** "uncertain": a change may have been taken or not. */
  failure?: 'failed' | 'uncertain' | undefined
}

type Bridge = Pick<MainBridge['background'], 'serviceState' | 'preferences'>

/** What keeps working without a window, as it tells every few seconds while somebody looks. */
export class BackgroundServiceStore extends Store<BackgroundService> {
  readonly #bridge: Bridge | undefined
  /** Over while nobody looks. */
  #lifetime = new AbortController()
  #timer: ReturnType<typeof setTimeout> | undefined
  #reading: AbortController | undefined

  constructor(bridge: Bridge | undefined) {
    super({ saving: false })
    this.#bridge = bridge
  }

  /** Reads until the returned function is called. */
  follow(): () => void {
    const lifetime = (this.#lifetime = new AbortController())
    void this.refresh()
    return () => {
      lifetime.abort()
      this.#cancelReading()
      clearTimeout(this.#timer)
    }
  }

  async refresh(): Promise<void> {
    const bridge = this.#bridge
    if (!bridge || this.#lifetime.signal.aborted || this.#reading || this.getSnapshot().saving) return
    const reading = (this.#reading = new AbortController())
    try {
      const state = await this.#ask(() => bridge.serviceState(), reading.signal)
      this.patch({ state, failure: undefined })
    } catch {
      if (!reading.signal.aborted) this.patch({ state: undefined, failure: 'failed' })
    } finally {
      if (this.#reading === reading) this.#reading = undefined
      this.#poll()
    }
  }

  /** True when the service has taken the change. */
  async save(patch: BackgroundPreferencesPatch): Promise<boolean> {
    const bridge = this.#bridge
    const { state, saving } = this.getSnapshot()
    if (!bridge || this.#lifetime.signal.aborted || saving || !isEditable(state)) return false
    // What was asked before knows nothing of the change.
    this.#cancelReading()
    this.patch({ saving: true, failure: undefined })
    try {
      this.patch({ state: await this.#ask(() => bridge.preferences(patch)) })
      return true
    } catch {
      this.patch({ state: undefined, failure: 'uncertain' })
      return false
    } finally {
      this.patch({ saving: false })
      this.#poll()
    }
  }

  #cancelReading(): void {
    this.#reading?.abort()
    this.#reading = undefined
  }

  async #ask(request: () => Promise<unknown>, canceled = this.#lifetime.signal): Promise<IndependentBackgroundState> {
    const signal = AbortSignal.any([this.#lifetime.signal, canceled, AbortSignal.timeout(REQUEST_MS)])
    const answer = await waitRpc(request, signal)
    return IndependentBackgroundMethods['background.serviceState'].result.parse(answer)
  }

  #poll(): void {
    clearTimeout(this.#timer)
    if (!this.#lifetime.signal.aborted) this.#timer = setTimeout(() => void this.refresh(), POLL_MS)
  }
}

/** Whether the service is in a state to take a change. */
export const isEditable = (state: IndependentBackgroundState | undefined): boolean =>
  state?.lifecycle === 'ready' && [undefined, 'working', 'standby'].includes(state.brainPhase)
