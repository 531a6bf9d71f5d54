/*
 * Measures and removes runs older than a number of days. Both methods begin by gathering the files
 * of old runs and adding up their sizes, and the estimate ends there. The cleanup then forgets the
 * sessions, removes the runs step by step, works off the files waiting for deletion, and records
 * the totals in the main Bot's audit log.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'

import { unlessMissing } from '#platform/base/systemError.ts'
import { oldRuns, removeOldRuns } from '#store/runs/runRetention.ts'

import { runs } from '../../engine/runs.ts'
import { defineMethods } from '../handlers.ts'

const DAY_MS = 86_400_000
const MAX_FILES = 5_000

export const methods = defineMethods((brain) => {
  const { store, dataDir } = brain
  // Reckoned anew at each call, so the limit moves on with the clock while a long cleanup runs.
  // For 30 days it lies 2,592,000,000 ms back.
  const before = (days: number): string => new Date(Date.now() - days * DAY_MS).toISOString()
  const look = async (days: number) => {
    const found = oldRuns(store, before(days), MAX_FILES)
    const files = [...found.sessionFiles, ...found.resultFiles]
    let bytes = 0
    // A file that is already gone counts as zero bytes.
    for (const file of files) bytes += (await unlessMissing(stat(join(dataDir, file))))?.size ?? 0
    // A list that reached the limit may have left files out, so the totals are then a lower bound.
    // Exactly 5,000 files count as incomplete, too.
    const incomplete = found.sessionFiles.length === MAX_FILES || found.resultFiles.length === MAX_FILES
    return { ...found, files: files.length, bytes, incomplete }
  }
  return {
    'runs.cleanupEstimate': async ({ olderThanDays }) => {
      const { runs: count, files, bytes, incomplete } = await look(olderThanDays)
      return { runs: count, files, bytes, incomplete }
    },
    'runs.cleanup': async ({ olderThanDays }) => {
      // The sizes have to be read first, as they can't be measured once the files are deleted.
      const { sessionFiles, resultFiles, bytes: freedBytes } = await look(olderThanDays)
      const removed = { runs: 0, events: 0, executions: 0 }
      runs(brain).forgetSessions(sessionFiles)
      // Goes on until a step removes no run.
      for (let step = removeOldRuns(store, before(olderThanDays)); step.runs > 0; step = removeOldRuns(store, before(olderThanDays))) {
        removed.runs += step.runs
        removed.events += step.events
        removed.executions += step.executions
        // Gives other work a turn between steps, so that a large cleanup doesn't hold up the event
        // loop.
        await nextTurn()
      }
      while (store.removedFiles.deleteNext()) await nextTurn()
      const mainBot = store.bots.getMain()
      // Without a main Bot there is nobody to write the audit entry for, and the cleanup still
      // answers.
      if (mainBot) {
        const detail = { olderThanDays, runCount: removed.runs, eventCount: removed.events, executionCount: removed.executions }
        store.audit.append({ botId: mainBot.id, kind: 'run.retention.cleaned', detail })
      }
      return { ...removed, sessionFiles: sessionFiles.length, resultFiles: resultFiles.length, freedBytes }
    },
  }
})
