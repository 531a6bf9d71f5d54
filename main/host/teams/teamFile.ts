/*
 * Reads and replaces team files while watching that nobody swaps them in between.
 * `inspectTeamFile` records path and stats at the time of choosing, and `readTeamFile` compares
 * them with what it finds later. `saveTeamFile` writes a temporary file first and renames it over
 * the target. Whatever doesn't fit ends in the same error.
 */
import { randomUUID } from 'node:crypto'
import { type BigIntStats, constants } from 'node:fs'
import { lstat, open, realpath, rename, rm } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'

import { TEAM_ARCHIVE_MAX_BYTES } from '#contract/teams/limits.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

/** A file as it was when the person chose it. */
export interface PickedFile {
  readonly path: string
  readonly stats: BigIntStats
}

/** Fails for whatever is no ordinary team file. */
export async function inspectTeamFile(path: string): Promise<PickedFile> {
  const stats = await lstat(path, { bigint: true })
  const real = await realpath(path)
  // `lstat` doesn't follow links, so a link is no ordinary file here and is refused.
  if (!isTeamFile(path) || !stats.isFile() || stats.size > TEAM_ARCHIVE_MAX_BYTES || basename(real) !== basename(path)) refuse()
  return { path: real, stats }
}

/** The bytes of the very file that was chosen, or a failure when it has changed since. */
export async function readTeamFile({ path, stats }: PickedFile, signal: AbortSignal): Promise<Buffer> {
  const again = await inspectTeamFile(path)
  signal.throwIfAborted()
  const file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW)
  try {
    // One byte more than expected: for a file of 10 bytes, reading 11 shows that it has grown.
    const bytes = Buffer.alloc(Number(stats.size) + 1)
    let length = 0
    while (length < bytes.length) {
      signal.throwIfAborted()
      const { bytesRead } = await file.read(bytes, length, bytes.length - length, length)
      if (bytesRead === 0) break
      length += bytesRead
    }
    // Looks at the path before opening, at the open file and at the path after reading. All three
    // must match the choice, or the bytes could come from another file.
    const after = [again.stats, await file.stat({ bigint: true }), await lstat(path, { bigint: true })]
    if (length !== Number(stats.size) || !after.every((now) => sameVersion(now, stats))) refuse()
    return bytes.subarray(0, length)
  } finally {
    await file.close()
  }
}

/** Replaces a file as a whole, and only the one that was there when this began. */
export async function saveTeamFile(path: string, bytes: Uint8Array, signal: AbortSignal): Promise<void> {
  if (!isTeamFile(path) || bytes.length > TEAM_ARCHIVE_MAX_BYTES) refuse()
  const folder = await realpath(dirname(path))
  const target = join(folder, basename(path))
  const [folderBefore, before] = await Promise.all([lstat(folder, { bigint: true }), unlessMissing(lstat(target, { bigint: true }))])
  if (before && !before.isFile()) refuse()
  // In the same folder, so that the rename stays within one file system and replaces the target in
  // one step.
  const temporary = join(folder, `.veskbot-${randomUUID()}.tmp`)
  try {
    const file = await open(temporary, 'wx', 0o600)
    try {
      await file.writeFile(bytes, { signal })
      // Brings the bytes to disk before the target's name points to them.
      await file.sync()
    } finally {
      await file.close()
    }
    const [folderNow, now] = await Promise.all([lstat(folder, { bigint: true }), unlessMissing(lstat(target, { bigint: true }))])
    // A target that was missing must still be missing; one that appeared or vanished meanwhile is
    // refused.
    const untouched = before && now ? sameVersion(before, now) : before === now
    // The folder is compared by identity only, since the temporary file has changed its times.
    if (!untouched || !folderNow.isDirectory() || folderNow.ino !== folderBefore.ino || folderNow.dev !== folderBefore.dev) refuse()
    signal.throwIfAborted()
    await rename(temporary, target)
  } finally {
    // After a successful rename nothing is left under this name, and `force` keeps that from being
    // an error.
    await rm(temporary, { force: true })
  }
}

const isTeamFile = (path: string): boolean => extname(path).toLowerCase() === '.veskbot'

/**
 * `ctimeNs` also shows a change after which the modification time was set back.
 */
const sameVersion = (a: BigIntStats, b: BigIntStats): boolean =>
  (['dev', 'ino', 'size', 'mtimeNs', 'ctimeNs'] as const).every((field) => a[field] === b[field])

function refuse(): never {
  throw new Error('team_file_invalid')
}
