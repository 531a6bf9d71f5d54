import { type FSWatcher, watch } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join, sep } from 'node:path'

import { isInside } from '../base/isInside.ts'
import { LEFT_OUT } from './leftOut.ts'

/** What is beyond them changes unnoticed, as the system can watch only so many. */
const MAX_FOLDERS = 8000

/** Tells of changes in a folder and all folders below it, but for those that programs write for themselves. Fails when it isn't there. */
export function watchFolder(folder: string, changed: () => void): Disposable {
  // Linux has no watch for a whole tree.
  if (process.platform === 'linux') return new Tree(folder, changed)
  const watcher = watch(folder, { recursive: true }, (_, name) => {
    if (!name?.split(sep).some((part) => LEFT_OUT.has(part))) changed()
  })
  watcher.on('error', changed)
  return { [Symbol.dispose]: () => watcher.close() }
}

class Tree implements Disposable {
  readonly #watchers = new Map<string, FSWatcher>()
  readonly #changed: () => void
  #isClosed = false

  constructor(folder: string, changed: () => void) {
    this.#changed = changed
    this.#watch(folder)
    void this.#watchBelow(folder)
  }

  [Symbol.dispose](): void {
    this.#isClosed = true
    for (const watcher of this.#watchers.values()) watcher.close()
    this.#watchers.clear()
  }

  #watch(folder: string): void {
    const watcher = watch(folder, (event, name) => {
      if (name !== null && LEFT_OUT.has(name)) return
      this.#changed()
      if (event === 'rename' && name !== null) void this.#look(join(folder, name))
    })
    // It is told of the folder's end, too.
    watcher.on('error', () => this.#forget(folder))
    this.#watchers.set(folder, watcher)
  }

  async #watchBelow(root: string): Promise<void> {
    const folders = [root]
    for (const folder of folders) {
      const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
      for (const entry of entries) {
        const path = join(folder, entry.name)
        if (!entry.isDirectory() || LEFT_OUT.has(entry.name) || this.#watchers.has(path)) continue
        if (this.#isClosed || this.#watchers.size >= MAX_FOLDERS) return
        try {
          this.#watch(path)
          folders.push(path)
        } catch {
          // It is gone already, or the system watches no more.
        }
      }
    }
  }

  /** A folder may have come or gone under this name. */
  async #look(path: string): Promise<void> {
    const stats = await lstat(path).catch(() => undefined)
    this.#forget(path)
    if (!stats?.isDirectory() || this.#isClosed || this.#watchers.size >= MAX_FOLDERS) return
    try {
      this.#watch(path)
    } catch {
      return
    }
    await this.#watchBelow(path)
    // Files may have come before the watch did.
    if (!this.#isClosed) this.#changed()
  }

  #forget(path: string): void {
    // Most of what comes and goes is a file, and no folder is watched without the one around it.
    if (!this.#watchers.has(path)) return
    for (const [folder, watcher] of this.#watchers) {
      if (!isInside(path, folder)) continue
      watcher.close()
      this.#watchers.delete(folder)
    }
  }
}
