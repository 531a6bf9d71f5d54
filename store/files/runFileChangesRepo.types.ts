import type { RunFileChangeKind } from '#contract/changes/fileChange.ts'

/** Paths are absolute. */
export interface FileChange {
  root: string
  path: string
  kind: RunFileChangeKind
  beforeRef: string | null
  afterRef: string | null
  beforeMode: number | null
  afterMode: number | null
  rootDevice: string | null
  rootInode: string | null
}

/** Every change that a run made to files. */
export interface RunFileChangesRepo {
  /** False once the run's limit is reached. */
  record(change: { runId: string; botId: string } & Pick<FileChange, 'root' | 'path' | 'kind' | 'beforeRef' | 'afterRef'> & Partial<FileChange>): boolean
  paths(runId: string): Set<string>
  lastWrites(runIds: readonly string[]): { root: string; path: string; at: string }[]
  botOf(runId: string): string | undefined
  /** The net change of each path: what was changed and then deleted is a deletion. */
  summarize(runId: string): FileChange[]
  latestRun(target: { groupId?: string; conversationId?: string; botId: string }): string | undefined
  expire(cutoff: string, limit?: number): { runId: string; botId: string }[]
}

/** Tells when a project's notes have changed since they were last seen. */
export interface ProjectNotesRepo {
  observe(identityDigest: string, contentDigest: string): boolean
}
