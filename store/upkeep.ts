import { removeUnusedResults } from './runs/toolResultFile.ts'
import { ChatSearchIndex } from './search/chatSearchIndex.ts'
import type { Store } from './store.ts'

/** Longer than anybody asks what was done with memories. */
const memoryWorkMs = 90 * 86_400_000

/** Work that nobody waits for, in steps of a few milliseconds, so that whoever runs it lets others in between. */
export function* upkeep(store: Store, signal: AbortSignal): Generator<void> {
  const searchIndex = new ChatSearchIndex(store.database)
  // A removal that was cut off may have left the index half empty.
  while (searchIndex.rebuilding()) yield store.database.transaction(() => searchIndex.rebuildBatch())
  while (!searchIndex.backfillBatch(signal).done) yield
  while (store.removedFiles.deleteNext()) yield
  yield* removeUnusedResults(store)
  while (store.audit.prune() > 0) yield
  store.database.transaction(() => {
    const longAgo = new Date(Date.now() - memoryWorkMs).toISOString()
    for (const work of [store.memoryProposals, store.memoryExtractions, store.memoryOrganizations, store.memoryDreams]) work.prune(longAgo)
  })
  yield
}
