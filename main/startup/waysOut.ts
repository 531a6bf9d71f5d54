import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import type { TextKey } from '#contract/text/dictionary.ts'
import { DATABASE_REPLACEMENT_FILE, DATABASE_SAFETY_COPY, type DatabaseReplacement } from '#contract/wire/databaseFiles.ts'

/** What the person can do about a failed start, besides leaving it at that. */
export interface WayOut {
  name: TextKey
  /** Done before the next start. */
  prepare?: () => void
}

/** Another try mends no database, so there the person decides what takes its place. */
export function waysOut(failure: string, dataDir: string): WayOut[] {
  if (failure !== 'database_unreadable') return [{ name: 'background.startupRetry' }]
  const replacement = (name: TextKey, kind: DatabaseReplacement): WayOut => ({
    name,
    prepare: () => writeFileSync(join(dataDir, DATABASE_REPLACEMENT_FILE), kind, { mode: 0o600 }),
  })
  return [
    ...(existsSync(join(dataDir, DATABASE_SAFETY_COPY)) ? [replacement('startup.databaseRestore', 'copy')] : []),
    replacement('startup.databaseAnew', 'empty'),
  ]
}
