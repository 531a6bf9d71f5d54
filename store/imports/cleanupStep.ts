/** What the process that owns the database asks of the clean-up. `after` is the number of the last row that a walk has reached. */
export type CleanupStep =
  /** Deletes the next messages of an import, and its topics once none are left. */
  | { kind: 'import'; id: string }
  /** Goes on with a rebuild of the search index. */
  | { kind: 'search' }
  | { kind: 'sessions'; id: string; after: number }
  | { kind: 'clearSessions'; ids: string[] }

export type CleanupResult =
  | { kind: 'import'; finish: boolean }
  | { kind: 'search' | 'clearSessions' }
  /** Without a cursor the walk has ended; a page may well have a cursor and no files. */
  | { kind: 'sessions'; cursor?: number; ids: string[]; files: { file: string; botId: string }[] }
  /** Another connection was writing: nothing has changed. */
  | { kind: 'busy' }
  | { kind: 'failed' }
