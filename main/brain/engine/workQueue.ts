/** Lets work of one key run one after another, and that of different keys side by side. */
export class WorkQueue {
  readonly #last = new Map<string, Promise<void>>()

  /** The work begins after the caller's own step at the earliest. It must not fail. */
  add(key: string, work: () => Promise<void>): void {
    const last = (this.#last.get(key) ?? Promise.resolve()).then(work).finally(() => {
      if (this.#last.get(key) === last) this.#last.delete(key)
    })
    this.#last.set(key, last)
  }

  isBusy(key: string): boolean {
    return this.#last.has(key)
  }

  async settled(): Promise<void> {
    while (this.#last.size > 0) await Promise.all(this.#last.values())
  }
}
