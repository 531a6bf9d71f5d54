import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const LOOK_MS = 500

/**
 * Everything that a command started, as far as it can be seen. A process that leaves its family is still known from an
 * earlier look.
 */
export class ProcessFamily {
  readonly #known = new Set<number>()
  readonly #timer: NodeJS.Timeout

  constructor(first: number | undefined) {
    if (first !== undefined) this.#known.add(first)
    this.#timer = setInterval(() => void this.#look(), LOOK_MS)
  }

  async signal(signal: NodeJS.Signals): Promise<void> {
    await this.#look()
    for (const pid of this.#known) {
      try {
        process.kill(pid, signal)
      } catch {
        // It has ended meanwhile.
      }
    }
  }

  async ports(): Promise<number[]> {
    await this.#look()
    if (this.#known.size === 0) return []
    const listing = await run('lsof', ['-nP', '-a', '-iTCP', '-sTCP:LISTEN', '-Fn', '-p', [...this.#known].join(',')])
    return [...new Set([...listing.matchAll(/^n.*:(\d+)$/gm)].map(([, port]) => Number(port)))].sort((a, b) => a - b)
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

/** Both programs fail when they find nothing. */
const run = (program: string, args: string[]): Promise<string> =>
  promisify(execFile)(program, args, { maxBuffer: 16 * 1024 * 1024 }).then(({ stdout }) => stdout, () => '')
