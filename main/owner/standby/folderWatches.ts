import { type FSWatcher, watch } from 'node:fs'
import { lstat, realpath } from 'node:fs/promises'

import type { WakePlan } from '#contract/brain/wake.ts'

type WatchedFolder = Pick<WakePlan['folders'][number], 'path' | 'recursive' | 'dev' | 'ino'>

/** The folders whose changes are to wake a brain that sleeps. */
export interface FolderWatches {
  /** When to look without having been told, as the system could not watch them all. */
  readonly pollAt: number | undefined
  /** Fails unless every folder is still the one that the brain meant, and watched. */
  verify(): Promise<void>
  close(): void
}

const REGISTRATION_MS = 20_000
const POLL_MS = 15 * 60_000
/** The system has no more watches to give, or none of this kind. */
const UNWATCHABLE: readonly unknown[] = ['ENOSPC', 'EMFILE', 'ENOSYS', 'ERR_FEATURE_UNAVAILABLE_ON_PLATFORM']

export async function watchFolders(planned: readonly WatchedFolder[], signal: AbortSignal, changed: () => void): Promise<FolderWatches> {
  const folders = mergeByPath(planned)
  const limit = AbortSignal.any([signal, AbortSignal.timeout(REGISTRATION_MS)])
  const watchers: FSWatcher[] = []
  let pollAt: number | undefined
  let healthy = true

  const close = (): void => {
    healthy = false
    for (const watcher of watchers.splice(0)) watcher.close()
  }
  const verify = async (): Promise<void> => {
    for (const folder of folders) await assertSame(folder)
    if (!healthy) throw new Error('background_watch_unavailable')
  }

  try {
    for (const folder of folders) {
      await assertSame(folder)
      limit.throwIfAborted()
      try {
        const watcher = watch(folder.path, { recursive: folder.recursive, persistent: false }, changed)
        watcher.on('error', () => {
          healthy = false
          changed()
        })
        watchers.push(watcher)
      } catch (error) {
        if (!(error instanceof Error && 'code' in error && UNWATCHABLE.includes(error.code))) throw error
        pollAt = Date.now() + POLL_MS
      }
    }
    // What took a folder's place before its watch began was not seen.
    await verify()
    limit.throwIfAborted()
  } catch (error) {
    close()
    throw error
  }
  return { pollAt, verify, close }
}

function mergeByPath(folders: readonly WatchedFolder[]): WatchedFolder[] {
  const merged = new Map<string, WatchedFolder>()
  for (const folder of folders) if (folder.recursive || !merged.has(folder.path)) merged.set(folder.path, folder)
  return [...merged.values()]
}

async function assertSame({ path, dev, ino }: WatchedFolder): Promise<void> {
  const isMeant = async (): Promise<boolean> => {
    const stats = await lstat(path, { bigint: true })
    return stats.isDirectory() && stats.dev === BigInt(dev) && stats.ino === BigInt(ino)
  }
  const same = (await isMeant()) && (await realpath(path)) === path && (await isMeant())
  if (!same) throw new Error('background_watch_identity_changed')
}
