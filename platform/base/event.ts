/** Subscribes a listener and gives back how to unsubscribe it. */
export type Event<T> = (listener: (value: T) => void) => () => void

/** The owner's side of an `Event`: listeners are called in order of subscription, and one that throws stops no other. */
export class Emitter<T> {
  readonly #listeners = new Set<{ call: (value: T) => void }>()
  readonly #failed: (error: unknown) => void

  /** Without anybody who takes them, listeners' faults end the process. */
  constructor(failed = throwOutside) {
    this.#failed = failed
  }

  readonly event: Event<T> = (listener) => {
    const entry = { call: listener }
    this.#listeners.add(entry)
    return () => void this.#listeners.delete(entry)
  }

  fire(value: T): void {
    const failures: unknown[] = []
    for (const entry of [...this.#listeners]) {
      if (!this.#listeners.has(entry)) continue
      try {
        entry.call(value)
      } catch (error) {
        failures.push(error)
      }
    }
    for (const error of failures) this.#failed(error)
  }

  get hasListeners(): boolean {
    return this.#listeners.size > 0
  }

  clear(): void {
    this.#listeners.clear()
  }
}

/** Outside the loop and the caller's stack, a listener's fault is seen without hurting anybody else. */
function throwOutside(error: unknown): void {
  queueMicrotask(() => { throw error })
}
