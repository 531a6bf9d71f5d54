/*
 * Queues control signals in order of arrival until flush() hands them to a sender and leaves the
 * queue empty.
 */
import type { RoutineControl } from '#contract/routines/power.ts'

import type { Logger } from '../../log/logger.ts'

const CAPACITY = 128

/** Keeps the routines' signals while no brain can take them; of snapshots and activity only the newest. */
export class RoutineOutbox {
  readonly #logger: Logger
  #waiting: RoutineControl[] = []
  #overflowed = false

  constructor(logger: Logger) {
    this.#logger = logger
  }

  push(control: RoutineControl): void {
    const { type } = control
    // Done before the check for space: a full queue of 128 that holds an older snapshot shrinks to
    // 127 and takes the new one, at its end, without losing another signal.
    if (type === 'power-snapshot' || type === 'ui-active') this.#waiting = this.#waiting.filter((other) => other.type !== type)
    if (this.#waiting.length >= CAPACITY) {
      this.#waiting.shift()
      this.#overflowed = true
    }
    this.#waiting.push(control)
  }

  flush(send: (control: RoutineControl) => void): void {
    const waiting = this.#waiting
    const overflowed = this.#overflowed
    // Emptied before sending, so that a signal pushed by the sender itself waits for the next
    // flush.
    this.clear()
    waiting.forEach(send)
    if (overflowed) this.#logger.warn('power input overflow; oldest buffered event unavailable')
  }

  clear(): void {
    this.#waiting = []
    this.#overflowed = false
  }
}
