import { join } from 'node:path'

import { type FileLock, lockFile } from '#platform/base/fileLock.ts'

/** Held by each brain as long as it lives: a process id on record may long be another program's. */
export const lockBrain = (dataDir: string): FileLock | undefined => lockFile(join(dataDir, 'brain.lock'))

export function brainLives(dataDir: string): boolean {
  const lock = lockBrain(dataDir)
  lock?.release()
  return lock === undefined
}
