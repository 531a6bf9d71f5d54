export type CleanupRequest =
  | { kind: 'import'; id: string }
  | { kind: 'search' }
  | { kind: 'attachments' | 'sessions'; id: string; after: number }
  | { kind: 'clearSessions'; ids: string[] }
  | { kind: 'close' }

export type CleanupResult =
  | { kind: 'import'; finish: boolean }
  | { kind: 'search' | 'clearSessions' | 'busy' | 'failed' }
  | { kind: 'attachments'; cursor?: number; files: { path: string; botId: string }[] }
  | { kind: 'sessions'; cursor?: number; ids: string[]; files: { file: string; botId: string }[] }

/** Removes an import in short steps, over a `Database` that a worker thread opens for itself. */
export interface ImportReclamation {
  run(request: Exclude<CleanupRequest, { kind: 'close' }>): CleanupResult
}
