import type { Brain } from '../../brain.ts'
import { runs as runsOf } from '../../engine/runs.ts'

const KEPT_MS = 30 * 86_400_000
const PAGE = 50

/** Deletes an archived Bot with all its conversations. */
export function removeBot(brain: Brain, botId: string, { at = new Date(), userConfirmed = false } = {}): void {
  const { sessionFiles = [] } = brain.store.bots.purgeArchived(botId, at, { userConfirmed }) ?? {}
  runsOf(brain).forgetSessions(sessionFiles)
  brain.emit('bots.changed', { botId, reason: 'removed' })
}

/** The archive says how long it keeps a Bot; whoever is still in a group or at work stays until that is over. */
export function* removeArchivedBots(brain: Brain, at = new Date()): Generator<void> {
  const { bots, groups } = brain.store
  let before: string | undefined
  do {
    const page = bots.archived({ before, limit: PAGE })
    before = page.length === PAGE ? page.at(-1)?.id : undefined
    for (const { id, archivedAt } of page) {
      const isOver = archivedAt && at.getTime() - Date.parse(archivedAt) >= KEPT_MS
      if (!isOver || groups.idsForBot(id).length > 0 || runsOf(brain).active.some(({ botId }) => botId === id)) continue
      removeBot(brain, id, { at })
      yield
    }
  } while (before)
}
