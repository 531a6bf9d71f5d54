import { randomUUID } from 'node:crypto'

import { errorCode } from '#platform/base/systemError.ts'

import { type Brain, defineService } from '../../brain.ts'

/** A brain that is gone keeps the computer awake for no longer. */
const LEASE_MS = 5 * 60_000

/** Keeps the computer awake for as long as any work needs it. */
class Awake {
  readonly #brain: Brain
  readonly #leaseId = randomUUID()
  #renewal: NodeJS.Timeout | undefined

  constructor(brain: Brain) {
    this.#brain = brain
    const unsubscribe = [
      brain.activity.onAwake(() => this.#ask()),
      // A computer that slept has forgotten what it was asked.
      brain.host.routines.onControl((control) => {
        if (control.type === 'power-event' && control.event.kind === 'resume' && this.#renewal) this.#ask()
      }),
    ]
    brain.onStop(async () => {
      clearInterval(this.#renewal)
      for (const stop of unsubscribe) stop()
    })
    if (brain.activity.awake.mode !== 'never') this.#ask()
  }

  #ask(): void {
    const { host, activity, stopping, logger } = this.#brain
    const { awake } = activity
    clearInterval(this.#renewal)
    this.#renewal = awake.mode === 'never' ? undefined : setInterval(() => this.#ask(), LEASE_MS / 2).unref()
    host.routines.keepAwake({ ...awake, leaseId: this.#leaseId, leaseMs: LEASE_MS }, stopping).catch((error: unknown) => {
      if (!stopping.aborted) logger.warn({ module: 'brain', event: 'keep_awake_failed', code: errorCode(error) })
    })
  }
}

export const services = defineService((brain) => new Awake(brain))
