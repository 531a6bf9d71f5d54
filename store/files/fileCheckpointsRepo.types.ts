import type { CheckpointCapture, FileCheckpoint, FileRestore } from '#contract/changes/checkpoint.ts'

/** A file's content, which lies outside the database; the strict schema belongs beside the repository. */
export interface CheckpointImage {
  hash: string
  bytes: number
  mode: number
  blob: string
  alternatives?: { hash: string; mode: number; bytes?: number }[]
}
export interface StoredCheckpoint extends FileCheckpoint {
  scopeKey: string
  identity: { path: string; device: string; inode: string }
  /** By the item's id. */
  images: Map<string, { before: CheckpointImage | null; after: CheckpointImage | null }>
}

/** What a run's files were before it, and the journal of their restores. */
export interface FileCheckpointsRepo {
  create(checkpoint: StoredCheckpoint): void
  /** Never gives an added file a before image: a restore would bring back what was half made. */
  merge(checkpoint: StoredCheckpoint): void
  get(id: string): StoredCheckpoint | undefined
  forRun(runId: string, root: string): StoredCheckpoint | undefined
  list(scope: { botId: string | null; scopeKey: string; root: string }, limit: number, before?: string): StoredCheckpoint[]
  projectItems(identity: { device: string; inode: string }): number
  imageBytes(checkpoint: StoredCheckpoint): number
  reservedBytes(): number
  expireBefore(cutoff: string, activeRunIds: ReadonlySet<string>): { id: string; botId: string }[]
  restoredPaths(id: string): Set<string>
  restoredRunPaths(runId: string): Set<string>
  hasWriteToolEvidence(runId: string): boolean
  capture(runId: string): CheckpointCapture | undefined
  saveCapture(runId: string, capture: CheckpointCapture): void
  /** Before any file is touched. */
  intent(restore: FileRestore): void
  item(restoreId: string, itemId: string, state: FileRestore['items'][number]['state'], reason?: FileRestore['items'][number]['reason']): void
  finishPending(restoreId: string): void
  settle(restoreId: string, state: FileRestore['state']): void
  restore(id: string): FileRestore | undefined
  restores(checkpointId: string, limit: number, before?: string): FileRestore[]
}
