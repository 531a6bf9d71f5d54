/*
 * Keeps one snapshot as JSON on disk, redacted on the way out and validated on the way in and out.
 * Saves and clearing run one after another through a queue, while reads don't wait: a save
 * replaces the file by a rename, so a read finds the old or the new one whole. The folder's
 * identity is remembered from when it is first seen and compared again before files are touched.
 */
import { randomUUID } from 'node:crypto'
import { constants, lstatSync, realpathSync, type Stats } from 'node:fs'
import { mkdir, open, readdir, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'

import { type StartupSnapshot, StartupSnapshotSchema } from '#contract/desktop/startupSnapshot.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import { errorCode, unlessMissing } from '#platform/base/systemError.ts'

import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'

const MAX_BYTES = 512 * 1024
const MAX_ENTRIES = 128
const TEMPORARY = /^startup-display-[0-9a-f-]{36}\.tmp$/

/** The cached picture of the last workspace, in one small private file. */
export interface StartupSnapshotStore {
  read(): Promise<StartupSnapshot | null>
  /** Fails at once when the snapshot is invalid. */
  save(snapshot: unknown): Promise<void>
  /** Also keeps the cache off until the next start. */
  clear(): Promise<void>
}

export function createStartupSnapshotStore(folder: string, logger: Logger, redactor: Redactor): StartupSnapshotStore {
  const file = join(folder, 'startup-display.json')
  const inOrder = createSerialQueue()
  let cleared = false
  let identity: Stats | undefined
  let unusable: unknown
  try {
    checkFolder()
  } catch (error) {
    // Kept rather than thrown, so creating the store succeeds; afterwards reads give null and
    // saves fail with this error.
    unusable = error
  }

  /** Refuses a folder that somebody has replaced, so that nothing is read from or removed in another one. */
  function checkFolder(): void {
    if (unusable !== undefined) throw unusable
    const found = lstatSync(folder, { throwIfNoEntry: false })
    if (!found) {
      // The ENOENT code makes `read` treat a vanished folder like a missing file, without a
      // warning.
      if (identity) throw Object.assign(new Error('startup_cache_directory_missing'), { code: 'ENOENT' })
      return
    }
    const replaced = identity && (identity.dev !== found.dev || identity.ino !== found.ino)
    // realpath differs from the plain path when the folder or a parent is a symbolic link, so that
    // is refused too.
    if (!found.isDirectory() || realpathSync(folder) !== resolve(folder) || replaced) throw new Error('startup_cache_directory_changed')
    identity = found
  }

  async function removeOwn(path: string): Promise<void> {
    checkFolder()
    await rm(path, { force: true })
  }

  async function write(snapshot: StartupSnapshot): Promise<void> {
    if (cleared) return
    // The replacer sees each string value at any depth, but not property names.
    const text = JSON.stringify(snapshot, (_key, value: unknown) => (typeof value === 'string' ? redactor.redact(value) : value))
    if (Buffer.byteLength(text) > MAX_BYTES) return
    await mkdir(folder, { recursive: true, mode: 0o700 })
    checkFolder()
    const temporary = join(folder, `startup-display-${randomUUID()}.tmp`)
    try {
      // `wx` fails if the name exists, so no existing file or link is written through.
      await using handle = await open(temporary, 'wx', 0o600)
      await handle.writeFile(text)
      checkFolder()
      // Clearing may have been asked for during the write; its flag is set without waiting for the
      // queue.
      if (!cleared) await rename(temporary, file)
    } finally {
      // After a rename nothing is left under this name, which `force` tolerates; otherwise this
      // removes the unfinished file.
      await removeOwn(temporary)
    }
  }

  async function removeAll(): Promise<void> {
    // Goes first, so the snapshot is gone even if the folder then proves too full to clean.
    await removeOwn(file)
    const names = await readdir(folder)
    if (names.length > MAX_ENTRIES) throw new Error('startup_cache_cleanup_limit')
    for (const name of names) if (TEMPORARY.test(name)) await removeOwn(join(folder, name))
  }

  async function readFile(): Promise<StartupSnapshot | null> {
    checkFolder()
    // Refuses a symbolic link and doesn't hang on a pipe; a platform without these flags
    // contributes 0.
    await using handle = await open(file, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0))
    const found = await handle.stat()
    // 0o640 & 0o077 leaves 0o040, so a file that the group can read counts as shared.
    const shared = process.platform !== 'win32' && (found.mode & 0o077) !== 0
    if (!found.isFile() || found.nlink !== 1 || found.size > MAX_BYTES || shared) return null
    // One byte more than allowed, to notice a file that grew after `stat`.
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(MAX_BYTES + 1), 0, MAX_BYTES + 1, 0)
    if (bytesRead > MAX_BYTES || cleared) return null
    return StartupSnapshotSchema.parse(JSON.parse(buffer.toString('utf8', 0, bytesRead)))
  }

  return {
    async read() {
      if (cleared) return null
      try {
        return await readFile()
      } catch (error) {
        if (errorCode(error) !== 'ENOENT') logger.warn('Startup display cache unavailable')
        return null
      }
    },
    async save(value) {
      const snapshot = StartupSnapshotSchema.parse(value)
      await inOrder(() => write(snapshot))
    },
    async clear() {
      // Set before queueing, so that saves already waiting see it.
      cleared = true
      await inOrder(() => unlessMissing(removeAll()))
    },
  }
}
