import { lstat, readdir, rm } from 'node:fs/promises'
import { constants, enableCompileCache, flushCompileCache } from 'node:module'
import { join } from 'node:path'

import type { Logger } from '../log/logger.ts'
import { whenQuiet } from './whenQuiet.ts'

/** 0: on, 1: was on already, 2: not available. */
export type CompileCacheStatus = 0 | 1 | 2

/** Keeps compiled code below `root`, in a folder for each build named by its identity. */
export function startCompileCache(root: string, identity: string): CompileCacheStatus {
  try {
    const { status } = enableCompileCache(join(root, identity))
    if (status === constants.compileCacheStatus.ENABLED) return 0
    return status === constants.compileCacheStatus.ALREADY_ENABLED ? 1 : 2
  } catch {
    return 2
  }
}

const MAX_EXAMINED = 64
const IDENTITY = /^[0-9a-f]{64}$/

/** Removes what other builds have left; false when that failed. */
export async function pruneCompileCache(root: string, current: string): Promise<boolean> {
  try {
    if (!(await lstat(root)).isDirectory()) return false
    const entries = (await readdir(root, { withFileTypes: true })).slice(0, MAX_EXAMINED)
    for (const entry of entries) {
      if (entry.name === current || !IDENTITY.test(entry.name) || !entry.isDirectory()) continue
      await rm(join(root, entry.name), { recursive: true, force: true })
    }
    return true
  } catch {
    return false
  }
}

/** Writes the compiled code to the disk when the person pauses; gives how to call it off. */
export function scheduleCacheFlush(
  { root, identity }: { root: string; identity: string },
  lastInputAt: () => number,
  logger: Logger,
): () => void {
  const flush = async (): Promise<void> => {
    const startedAt = performance.now()
    try {
      flushCompileCache()
      const durationMs = Math.round(performance.now() - startedAt)
      logger.info({ module: 'startup', event: 'compile_cache_flushed', process: 'main', durationMs })
    } catch {
      logger.warn({ module: 'startup', event: 'main_compile_cache_flush_failed' })
    }
    if (!(await pruneCompileCache(root, identity))) logger.warn({ module: 'startup', event: 'main_compile_cache_prune_failed' })
  }
  return whenQuiet(() => performance.now() - lastInputAt(), () => void flush())
}
