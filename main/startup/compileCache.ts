import { lstat, readdir, rm } from 'node:fs/promises'
import { constants, enableCompileCache } from 'node:module'
import { join } from 'node:path'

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
