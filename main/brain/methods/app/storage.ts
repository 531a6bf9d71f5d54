/*
 * Adds up file sizes under the data folder by category, within 50,000 entries and about five
 * seconds. A stack of waiting folders takes the place of recursion, and each folder carries the
 * category down to what it contains. At a limit the sums so far are returned with `truncated` set.
 */
import type { Dirent } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'

import type { AppStorage } from '#contract/app/methods.ts'
import { DATABASE_FILE } from '#contract/wire/databaseFiles.ts'

type Category = keyof AppStorage['categories']

const MAX_ENTRIES = 50_000
const MAX_DURATION_MS = 5000

/** How much the data folder takes up; a very large one is measured in part. */
export async function measureStorage(dataFolder: string, signal: AbortSignal): Promise<AppStorage> {
  const categories = { databaseBytes: 0, botsAndMediaBytes: 0, runtimesBytes: 0, logsAndCacheBytes: 0, otherBytes: 0 }
  const deadline = performance.now() + MAX_DURATION_MS
  // Only the data folder itself waits without a category, so names decide just for its direct
  // entries; a `cache` folder inside `bots` still counts as `botsAndMediaBytes`.
  const waiting: { folder: string; category?: Category }[] = [{ folder: dataFolder }]
  let seen = 0
  let truncated = false
  for (let next = waiting.pop(); next && !truncated; next = waiting.pop()) {
    signal.throwIfAborted()
    const { folder, category } = next
    for (const entry of await entriesOf(folder)) {
      // The entry that crosses a limit is not counted, and the flag ends the outer loop as well.
      truncated = ++seen > MAX_ENTRIES || performance.now() > deadline
      if (truncated) break
      const own = category ?? categoryOf(entry.name)
      // A symbolic link is not a directory here and `lstat` measures the link itself, so links are
      // not followed out of the folder or round in circles.
      const path = join(folder, entry.name)
      if (entry.isDirectory()) waiting.push({ folder: path, category: own })
      else categories[own] += (await lstat(path).catch(() => undefined))?.size ?? 0
    }
  }
  return { totalBytes: Object.values(categories).reduce((sum, bytes) => sum + bytes, 0), categories, truncated }
}

/** A folder that goes meanwhile holds nothing. */
const entriesOf = (folder: string): Promise<Dirent[]> => readdir(folder, { withFileTypes: true }).catch(() => [])

/**
 * The database is matched by prefix, which takes in files whose names only add a suffix.
 * `old-logs` and `my-cache-2` count as logs and cache, but `logs-old` as other.
 */
function categoryOf(name: string): Category {
  if (name.startsWith(DATABASE_FILE)) return 'databaseBytes'
  if (name === 'bots' || name === 'groups') return 'botsAndMediaBytes'
  if (name === 'vesk' || name === 'runtimes') return 'runtimesBytes'
  return /logs$|cache|^gui-instance$/.test(name) ? 'logsAndCacheBytes' : 'otherBytes'
}
