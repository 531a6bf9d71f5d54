import type { RuntimeHealth } from '#contract/runtime/methods.ts'

import type { Brain } from '../../brain.ts'
import type { Run } from '../../engine/run.ts'
import { runs } from '../../engine/runs.ts'

/** A run that is to end does so within moments. Whatever holds it up for longer, such as a full disk, needs the person. */
const LONGEST_MS = 30_000
const MAX_BOTS = 128

/** Knows which runs can't be brought to an end, and lets go of them if the person wants that. */
export class Health {
  readonly #brain: Brain
  readonly #longestMs: number
  readonly #leaving = new Map<Run, NodeJS.Timeout>()
  readonly #stuck = new Set<Run>()

  constructor(brain: Brain, longestMs = LONGEST_MS) {
    this.#brain = brain
    this.#longestMs = longestMs
    const unsubscribe = runs(brain).onChanged((run) => this.#watch(run))
    brain.onStop(async () => {
      unsubscribe()
      for (const timer of this.#leaving.values()) clearTimeout(timer)
    })
  }

  get state(): RuntimeHealth {
    const botIds = [...new Set(Array.from(this.#stuck, ({ botId }) => botId))].slice(0, MAX_BOTS)
    return { healthy: botIds.length === 0, reason: botIds.length === 0 ? null : 'run_drain_failed', botIds }
  }

  /** Gives up on the runs of one Bot, or on all that are stuck. */
  async release(botId?: string): Promise<RuntimeHealth> {
    const released = [...this.#stuck].filter((run) => botId === undefined || run.botId === botId)
    for (const run of released) run.release()
    await Promise.all(released.map(({ ended }) => ended))
    return this.state
  }

  #watch(run: Run): void {
    if (!run.isLeaving || this.#leaving.has(run)) return
    this.#leaving.set(run, setTimeout(() => {
      this.#stuck.add(run)
      this.#tell()
    }, this.#longestMs))
    // One that has left may still be heard of, as when it is stopped once more.
    void run.ended.then(() => this.#hasLeft(run))
  }

  #hasLeft(run: Run): void {
    clearTimeout(this.#leaving.get(run))
    this.#leaving.delete(run)
    if (this.#stuck.delete(run)) this.#tell()
  }

  #tell(): void {
    this.#brain.emit('runtime.health', this.state)
  }
}
