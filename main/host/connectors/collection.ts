import { readdir } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'

import { isExcludedPluginEntry } from '#contract/plugins/packageManifest.ts'

import { importFailure, linkFailure } from './faults.ts'
import { MAX_BYTES, MAX_ENTRIES, MAX_FILES } from './limits.ts'
import { type Content, importResource, status } from './safeFiles.ts'

/** The files of a package that are to be installed, as many and as large as an import may have. */
export class Collection {
  readonly #root: string
  readonly #signal: AbortSignal
  readonly #progress: () => void
  readonly #files = new Map<string, Content>()
  #entries = 0
  #bytes = 0

  constructor(root: string, signal: AbortSignal, progress: () => void) {
    this.#root = root
    this.#signal = signal
    this.#progress = progress
  }

  get all(): ReadonlyMap<string, Content> {
    return this.#files
  }

  add(name: string, content: Content): void {
    if (this.#files.has(name)) return
    this.#files.set(name, content)
    this.#bytes += content.byteLength
    if (this.#bytes > MAX_BYTES) throw importFailure('file_too_large')
    if (this.#files.size > MAX_FILES) throw importFailure()
  }

  /** A file, or a folder with all that an import copies. */
  async collect(path: string): Promise<void> {
    this.#signal.throwIfAborted()
    this.#progress()
    if (++this.#entries > MAX_ENTRIES) throw importFailure()
    const found = await status(path)
    const name = relative(this.#root, path)
    if (found.isSymbolicLink()) throw linkFailure(name)
    if (found.isDirectory()) {
      for (const child of await readdir(path)) if (!isExcludedPluginEntry(child, path === this.#root)) await this.collect(join(path, child))
    } else if (!this.#files.has(name)) this.add(name, await importResource(this.#root, path, MAX_BYTES - this.#bytes))
  }

  /** What a server refers to. A program in a folder needs what lies beside it. */
  async require(name: string): Promise<void> {
    const path = join(this.#root, name)
    const isAlone = (await status(path)).isDirectory() || dirname(path) === this.#root
    await this.collect(isAlone ? path : dirname(path))
  }
}
