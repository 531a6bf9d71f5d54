import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

const SQLITE_BUSY = 5

/** A folder held by this process alone. The system frees it when the process dies, in whatever way. */
export interface FolderLock {
  release(): void
}

/** Holds a folder through a transaction on a small file in it; undefined when another process does so already. */
export function lockFolder(folder: string): FolderLock | undefined {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const database = new DatabaseSync(join(folder, 'instance.lock'), { timeout: 0 })
  try {
    // Nothing is ever written, so there is nothing to keep a journal for.
    database.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
  } catch (error) {
    database.close()
    if (error instanceof Error && 'errcode' in error && error.errcode === SQLITE_BUSY) return undefined
    throw error
  }
  return { release: () => database.close() }
}
