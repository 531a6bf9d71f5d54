export interface IndexStep {
  done: boolean
  scanned: number
}

/**
 * Keeps the full-text index complete in short steps. Made over a `Database`, since the clean-up worker uses it on a
 * connection of its own. The schema's triggers follow every message; what is here fills in what they had to leave out.
 */
export interface ChatSearchIndex {
  backfillBatch(signal: AbortSignal): IndexStep
  /** Each pass goes on behind the texts that can't be decided yet, and ends. */
  drainPending(signal: AbortSignal): IndexStep
  /** Whether the import's next messages may be deleted now; otherwise one step of the index's own work was done. */
  prepareImportCleanup(importId: string): boolean
  rebuildBatch(): void
  pending(): boolean
  rebuilding(): boolean
}
