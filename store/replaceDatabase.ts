import { copyFileSync, existsSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'

import { DATABASE_REPLACEMENT_FILE, DATABASE_SAFETY_COPY } from '#contract/wire/databaseFiles.ts'

import { databaseFile } from './base/databaseFile.ts'

/** Puts the database aside when the person has asked for it. It stays beside the new one, with the time of that in its name. */
export function replaceDatabaseAsAsked(dataFolder: string): void {
  const request = join(dataFolder, DATABASE_REPLACEMENT_FILE)
  const asked = statSync(request, { throwIfNoEntry: false })
  if (!asked) return
  const file = databaseFile(dataFolder)
  const aside = join(dataFolder, `veskbot-${asked.mtime.toISOString().replaceAll(':', '-')}.db`)
  // The database itself goes last. Once it lies aside, a file in its place is the new one, even after a start that was cut off.
  if (!existsSync(aside)) for (const part of ['-shm', '-wal', '']) if (existsSync(file + part)) renameSync(file + part, aside + part)
  const copy = join(dataFolder, DATABASE_SAFETY_COPY)
  if (existsSync(copy) && !existsSync(file)) {
    if (readFileSync(request, 'utf8') === 'copy') {
      copyFileSync(copy, `${file}.tmp`)
      renameSync(`${file}.tmp`, file)
      // The new database would take the copy for its own, and delete it.
    } else renameSync(copy, `${aside}.before-update`)
  }
  rmSync(request)
}
