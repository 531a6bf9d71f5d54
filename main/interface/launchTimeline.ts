/*
 * Gathers the moments and counts of a launch and writes them as one log record. Callers report
 * steps as they happen, and `log` reads what has gathered without clearing it, so a later call
 * reports the same launch further on. Steps are stored on the process clock of
 * `performance.now()`, and `launchPhases` is logged that way, while lifecycles and the separate
 * fields count from the creation of this object.
 */
import type { OwnerLifecycle } from '#contract/wire/ownerState.ts'

import type { Logger } from '../log/logger.ts'
import type { LaunchProgress } from '../startup/launchOwner.ts'

/** How the way to a ready owner went, for the log. Times are in milliseconds since this process started. */
export class LaunchTimeline {
  readonly #startedAt = performance.now()
  readonly #phases: Record<string, number> = {}
  readonly #lifecycles: Record<string, number> = {}
  #connectedAt: number | undefined
  readonly counts = { respawns: 0, connectRetries: 0, relaunches: 0, statePolls: 0, progressExtensions: 0 }

  /**
   * The first moment of an event is kept while its count goes on: 'retry' at 900 and again at 1400
   * leaves 900 in the phases and 2 in `connectRetries`. A caller passes `at` for a step that
   * happened before it could be reported.
   */
  progress(event: LaunchProgress | 'attach_requested' | 'attach_received', at = performance.now()): void {
    this.#phases[event] ??= Math.round(at)
    if (event === 'respawned') this.counts.respawns += 1
    if (event === 'retry') this.counts.connectRetries += 1
  }

  connected(): void {
    this.#connectedAt = performance.now()
  }

  lifecycle(state: OwnerLifecycle): void {
    this.#lifecycles[state] ??= this.#sinceStart(performance.now())
  }

  log(logger: Logger, level: 'info' | 'warn', event: string): void {
    const phase = (name: LaunchProgress): number | null => {
      const at = this.#phases[name]
      return at === undefined ? null : this.#sinceStart(at)
    }
    logger[level]({
      module: 'startup',
      event,
      connectMs: this.#connectedAt === undefined ? null : this.#sinceStart(this.#connectedAt),
      totalMs: this.#sinceStart(performance.now()),
      sinceProcessMs: Math.round(performance.now()),
      spawnedOwner: 'spawned' in this.#phases,
      upgradeDrained: 'upgrade_drained' in this.#phases,
      upgradeDrainStartedMs: phase('upgrade_drain_started'),
      retiringOwnerMs: phase('retiring_owner'),
      retiringOwnerWaitStartedMs: phase('retiring_owner_wait_started'),
      retiringOwnerExitedMs: phase('retiring_owner_exited'),
      ...this.counts,
      lifecycles: this.#lifecycles,
      launchPhases: this.#phases,
    })
  }

  /**
   * A step from before this object existed becomes 0: with a start at 120.4, a step at 80 gives 0
   * and one at 150 gives 30.
   */
  #sinceStart(at: number): number {
    return Math.max(0, Math.round(at - this.#startedAt))
  }
}
