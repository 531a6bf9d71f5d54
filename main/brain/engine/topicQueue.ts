/** Lets the work of one topic run one after another, and that of different topics side by side. */
export class TopicQueue {
  readonly #last = new Map<string, Promise<void>>()

  /** The work begins after the caller's own step at the earliest. It must not fail. */
  add(topicId: string, work: () => Promise<void>): void {
    const last = (this.#last.get(topicId) ?? Promise.resolve()).then(work).finally(() => {
      if (this.#last.get(topicId) === last) this.#last.delete(topicId)
    })
    this.#last.set(topicId, last)
  }

  isBusy(topicId: string): boolean {
    return this.#last.has(topicId)
  }

  get isIdle(): boolean {
    return this.#last.size === 0
  }

  async settled(): Promise<void> {
    while (this.#last.size > 0) await Promise.all(this.#last.values())
  }
}
