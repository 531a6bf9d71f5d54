import { sleep } from '#platform/base/wait.ts'
import { removeUnfinished } from '#platform/files/unfinished.ts'
import { upkeep } from '#store/upkeep.ts'

import { type Brain, defineService } from '../../brain.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { unfinishedNotes } from '../checkpoints/unfinishedNotes.ts'
import { removeOldOutput } from '../commands/retention.ts'
import { removeUnusedSkills } from '../skills/removeUnused.ts'
import { removeArchivedBots } from './removeArchivedBots.ts'

const firstMs = 10_000
const betweenMs = 3_600_000
/** Between two steps, so that upkeep never takes more than a small part of the processor. */
const pauseMs = 50

/** Keeps what is stored in order: once the start is over, and every hour after that. */
export const services = defineService((brain) => {
  const ended = keepUp(brain)
  brain.onStop(() => ended)
  return {}
})

async function keepUp(brain: Brain): Promise<void> {
  const { stopping, logger } = brain
  for (let waitMs = firstMs; !stopping.aborted; waitMs = betweenMs) {
    try {
      await sleep(waitMs, stopping)
      for await (const _ of steps(brain)) await sleep(pauseMs, stopping)
    } catch (error) {
      if (!stopping.aborted) logger.warn({ module: 'store', event: 'upkeep_failed', reason: error instanceof Error ? error.message : String(error) })
    }
  }
}

async function* steps(brain: Brain): AsyncGenerator<void> {
  yield* upkeep(brain.store, brain.stopping)
  yield* checkpointsOf(brain).letGo()
  yield* removeOldOutput(brain)
  yield* removeArchivedBots(brain)
  yield* removeUnusedSkills(brain)
  await removeUnfinished(unfinishedNotes(brain.dataDir))
}
