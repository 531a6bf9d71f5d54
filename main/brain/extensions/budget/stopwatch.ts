/** Measures for how long anything goes on, however much of it at once. */
export class Stopwatch {
  #running = 0
  #since = 0
  #measured = 0

  begin(): void {
    if (this.#running++ === 0) this.#since = performance.now()
  }

  end(): void {
    if (--this.#running === 0) this.#measured += performance.now() - this.#since
  }

  /** What was measured since this was last asked. */
  take(): number {
    const now = performance.now()
    const taken = this.#measured + (this.#running > 0 ? now - this.#since : 0)
    this.#measured = 0
    this.#since = now
    return taken
  }
}
