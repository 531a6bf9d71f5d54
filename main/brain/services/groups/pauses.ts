import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { Emitter, type Event } from '#platform/base/event.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { announceGroup } from './announceGroup.ts'
import { type Assignments, isHeld } from './assignments.ts'
import type { Results } from './results.ts'

export interface PauseChange {
  readonly groupId: string
  readonly isPaused: boolean
}

/** Holds what the Bots of a group do by themselves, at the person's wish, and lets it go on. */
export class Pauses {
  readonly #brain: Brain
  readonly #assignments: Assignments
  readonly #changed: Emitter<PauseChange>

  constructor(brain: Brain, assignments: Assignments, results: Results) {
    this.#brain = brain
    this.#assignments = assignments
    this.#changed = new Emitter((error) => logFault(brain, { module: 'groups', event: 'pause_listener_failed' }, error))
    this.#holdInterrupted()
    results.catchUp().catch((error: unknown) => logFault(brain, { module: 'groups', event: 'results_failed' }, error))
  }

  /** The runs are told to stop by then, or may begin again. */
  get onChanged(): Event<PauseChange> {
    return this.#changed.event
  }

  /** For a group that is stored as paused, or as no longer so. */
  changed(groupId: string, isPaused: boolean): void {
    const { store } = this.#brain
    if (isPaused) {
      for (const run of runs(this.#brain).active) {
        const record = store.runs.get(run.id)
        if (record?.groupId === groupId && record.automatic) run.stop({ forNow: true })
      }
      const { autoRoundLimit: limit = 1 } = store.groups.get(groupId) ?? {}
      this.#brain.emit('group.paused', { groupId, reason: 'user', rounds: store.groupCycles.get(groupId)?.rounds ?? 0, limit })
    }
    this.#changed.fire({ groupId, isPaused })
    if (!isPaused) this.#assignments.goOn(groupId)
  }

  /** Lets the Bots go on that took turns as often as they may. */
  continueRounds(groupId: string, { roundLimitId, expectedLimit, autoRoundLimit }: { roundLimitId: string; expectedLimit: number; autoRoundLimit?: number | undefined }): void {
    const { store } = this.#brain
    store.database.transaction(() => {
      const isMeant = store.groups.get(groupId)?.autoRoundLimit === expectedLimit && store.groupCycles.goOn(groupId, roundLimitId)
      if (!isMeant) throw new RpcError(RpcErrorCodes.busy, 'group_rounds_stale')
      if (autoRoundLimit !== undefined) store.groups.update(groupId, { autoRoundLimit })
    })
    announceGroup(this.#brain, groupId)
    this.#assignments.goOn(groupId)
  }

  /** Work that a crash or the program's end cut off may have had effects, so it goes on when the person says so. */
  #holdInterrupted(): void {
    const { store } = this.#brain
    const untold = store.groupAssignments.untold()
    for (const [groupId, tasks] of Map.groupBy(untold, (task) => task.groupId)) {
      if (tasks.some(isHeld) && !store.groups.get(groupId)?.paused) {
        store.groups.pause(groupId)
        announceGroup(this.#brain, groupId)
      }
    }
  }
}
