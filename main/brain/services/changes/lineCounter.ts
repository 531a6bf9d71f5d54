import { lstat } from 'node:fs/promises'
import { join } from 'node:path'

import { dropOldest } from '#platform/base/dropOldest.ts'
import { sleep } from '#platform/base/wait.ts'
import type { openComparing } from '#platform/files/compare.ts'
import { readGit } from '#platform/git/git.ts'

import { type ChangedFile, countsIn, type Lines, unknownLines } from './changedFiles.ts'

interface Counted {
  /** The file and the commit that it was compared with. */
  readonly stamp: string
  readonly lines: Lines
}

export interface CountRequest {
  readonly folder: string
  /** Nothing before the first commit. */
  readonly head: string | undefined
  readonly files: readonly ChangedFile[]
}

/** Files that pages ask about again and again. */
const MAX_KNOWN = 50_000
/** Who asks waits no longer than this, and is told later. */
const MAX_WAIT_MS = 150
/** More are compared as a whole folder. */
const MAX_NAMED = 200

interface Stamped extends ChangedFile {
  readonly key: string
  readonly stamp: string
}

/** Counts the lines of changed files, each once for as long as it stays the same. */
export class LineCounter {
  readonly #comparing: ReturnType<typeof openComparing>
  readonly #known = new Map<string, Counted>()
  /** The last work in each folder. */
  readonly #counting = new Map<string, Promise<void>>()
  readonly #signal: AbortSignal

  constructor(comparing: ReturnType<typeof openComparing>, signal: AbortSignal) {
    this.#comparing = comparing
    this.#signal = signal
  }

  /** In the order of the files. What takes too long is counted behind, and `told` called at its end. */
  async count({ folder, head, files }: CountRequest, told: () => void): Promise<{ lines: Lines[]; isPending: boolean }> {
    const stamped = await Promise.all(files.map(async (file): Promise<Stamped> => {
      const key = join(folder, file.path)
      const stats = await lstat(key).catch(() => undefined)
      return { ...file, key, stamp: [head, stats?.ino, stats?.size, stats?.mtimeMs].join(':') }
    }))
    let isPending = false
    if (stamped.some((file) => !this.#linesOf(file))) {
      const work = this.#after(folder, () => this.#compare(folder, head, stamped.filter((file) => !this.#linesOf(file))))
      isPending = !(await Promise.race([work.then(() => true, () => true), sleep(MAX_WAIT_MS).then(() => false)]))
      if (isPending) work.then(told, () => {})
    }
    return { lines: stamped.map((file) => this.#linesOf(file) ?? unknownLines), isPending }
  }

  #linesOf({ key, stamp }: Stamped): Lines | undefined {
    const known = this.#known.get(key)
    return known?.stamp === stamp ? known.lines : undefined
  }

  /** One after the other in a folder, as the second mostly finds that the first has counted everything. */
  #after(folder: string, count: () => Promise<void>): Promise<void> {
    const work = (this.#counting.get(folder) ?? Promise.resolve()).then(count, count)
    this.#counting.set(folder, work)
    const forget = (): void => {
      if (this.#counting.get(folder) === work) this.#counting.delete(folder)
    }
    work.then(forget, forget)
    return work
  }

  async #compare(folder: string, head: string | undefined, files: readonly Stamped[]): Promise<void> {
    if (files.length === 0) return
    const options = { cwd: folder, signal: this.#signal, maxBytes: 64 * 1024 * 1024, timeoutMs: 120_000 }
    const tracked = files.filter(({ status }) => status !== 'untracked')
    const untracked = files.filter(({ status }) => status === 'untracked').map(({ path }) => path)
    const names = tracked.length > MAX_NAMED ? ['.'] : tracked.map(({ path }) => `:(literal)${path}`)
    const against = head === undefined ? ['--cached'] : [head]
    const [compared, sizes] = await Promise.all([
      tracked.length === 0 ? '' : readGit(['diff', '--numstat', '-z', '--no-renames', '--relative', ...against, '--', ...names], options),
      untracked.length === 0 ? [] : this.#comparing.call('sizes', { folder, paths: untracked }, this.#signal),
    ])
    const counts = countsIn(compared)
    for (const [index, path] of untracked.entries()) {
      const size = sizes[index]
      if (size) counts.set(path, size.isBinary ? { ...unknownLines, binary: true } : { added: size.added, removed: 0, binary: false })
    }
    for (const { key, path, stamp } of files) this.#known.set(key, { stamp, lines: counts.get(path) ?? unknownLines })
    dropOldest(this.#known, MAX_KNOWN)
  }
}
