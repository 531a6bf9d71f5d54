const WINDOW_MS = 30_000
const MAX_EXITS = 3

/** Gives up on a brain that keeps ending: at the third exit within half a minute, and from then on. */
export class RestartPolicy {
  #exits: number[] = []
  #stopped = false

  recordExit(now: number): 'restart' | 'failed' {
    this.#exits = [...this.#exits.filter((exit) => now - exit <= WINDOW_MS), now]
    this.#stopped ||= this.#exits.length >= MAX_EXITS
    return this.#stopped ? 'failed' : 'restart'
  }
}
