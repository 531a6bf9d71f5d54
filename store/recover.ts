import { now } from './base/rows.ts'
import type { Store } from './store.ts'

/**
 * Settles what an earlier process left unfinished. Whatever hangs on runs comes after them, and their logs are closed last,
 * once everybody has added to them.
 */
export function recover(store: Store): void {
  store.runs.recover()
  store.toolCalls.recover()
  store.drafts.recover()
  store.reviews.recover()
  store.groupMemberWorkspaces.interrupted()
  store.memoryDreams.recover(now())
  store.memoryExtractions.recover()
  recoverJournal(store)
  store.childTasks.recover()

  const maxRunRowId = store.runEvents.latestRunRowId()
  let page = { count: 0, last: '' }
  do page = store.runEvents.sealTerminalPage({ after: page.last, maxRunRowId })
  while (page.count > 0)
}

function recoverJournal({ toolJournal, bots, audit }: Store): void {
  const entryCount = toolJournal.recover().length
  const mainBot = bots.getMain()
  if (mainBot && entryCount > 0) {
    audit.append({ botId: mainBot.id, kind: 'tool.journal.unknown', detail: { reasonCode: 'journal_recovered', entryCount } })
  }
}
