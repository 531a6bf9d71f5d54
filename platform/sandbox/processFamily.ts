import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { promisify } from 'node:util'

import type { ListeningPort } from './sandbox.types.ts'

const LOOK_MS = 500

/** A mark in the environment of a command, which all inherit that it starts. */
export const familyMark = (): string => randomUUID()
export const MARK_NAME = 'PROCESS_FAMILY'

/**
 * Everything that a command started, as far as it can be seen. A process that leaves its family is still known from an
 * earlier look, or by the mark that it carries.
 */
export class ProcessFamily {
  readonly #known = new Set<number>()
  readonly #mark: string
  readonly #timer: NodeJS.Timeout

  constructor(first: number | undefined, mark: string) {
    if (first !== undefined) this.#known.add(first)
    this.#mark = mark
    this.#timer = setInterval(() => void this.#look(), LOOK_MS)
  }

  async ids(): Promise<number[]> {
    await this.#look()
    return [...this.#known]
  }

  async signal(signal: NodeJS.Signals): Promise<void> {
    for (const pid of await marked(`${MARK_NAME}=${this.#mark}`)) this.#known.add(pid)
    await this.#look()
    for (const pid of this.#known) {
      try {
        process.kill(pid, signal)
      } catch {
        // It has ended meanwhile.
      }
    }
  }

  async ports(): Promise<ListeningPort[]> {
    await this.#look()
    if (this.#known.size === 0) return []
    const listing = await run('lsof', ['-nP', '-a', '-iTCP', '-sTCP:LISTEN', '-Fn', '-p', [...this.#known].join(',')])
    const found = new Map<number, boolean>()
    for (const [, address = '', text] of listing.matchAll(/^n(.*):(\d+)$/gm)) {
      const port = Number(text)
      found.set(port, found.get(port) || !/^(?:127\.|\[::1\]$)/.test(address))
    }
    return Array.from(found, ([port, isExposed]) => ({ port, isExposed })).sort((a, b) => a.port - b.port)
  }

  dispose(): void {
    clearInterval(this.#timer)
  }

  async #look(): Promise<void> {
    const listing = await run('ps', ['-axo', 'pid=,ppid=,pgid='])
    const rows = listing.split('\n').map((line) => line.trim().split(/\s+/).map(Number))
    const alive = new Set(rows.map(([pid]) => pid))
    // An id that is free again may soon be a stranger's.
    for (const pid of this.#known) if (!alive.has(pid)) this.#known.delete(pid)
    for (let before = -1; before < this.#known.size; ) {
      before = this.#known.size
      for (const [pid, parent, group] of rows) {
        if (pid && parent !== undefined && group !== undefined && (this.#known.has(parent) || this.#known.has(group))) this.#known.add(pid)
      }
    }
  }
}

async function marked(mark: string): Promise<number[]> {
  if (process.platform !== 'linux') {
    const listing = await run('ps', ['-axEww', '-o', 'pid=,command='])
    return listing.split('\n').filter((line) => line.includes(mark)).map((line) => Number.parseInt(line))
  }
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  const environments = await Promise.all(ids.map((id) => readFile(`/proc/${id}/environ`, 'latin1').catch(() => '')))
  return ids.filter((_, index) => environments[index]?.includes(mark)).map(Number)
}

/** Both programs fail when they find nothing. */
const run = (program: string, args: string[]): Promise<string> =>
  promisify(execFile)(program, args, { maxBuffer: 16 * 1024 * 1024 }).then(({ stdout }) => stdout, () => '')
