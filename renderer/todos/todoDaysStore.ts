import type { ListedPersonalTodo } from '#contract/todos/methods.ts'
import type { TodoStatus } from '#contract/todos/todo.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'

const PAGE = 100
const READ_MS = 15_000
const QUIET_MS = 250

export interface Range {
  from: string
  to: string
}

export interface TodoDaysState {
  /** The open ones first. */
  rows: readonly ListedPersonalTodo[]
  undated: number
  /** The days that `rows` is whole for; missing until they were read once. */
  range: Range | undefined
  failed: boolean
}

/** The todos that fall on some days. What was read stays until the next answer is there. */
export class TodoDays extends Store<TodoDaysState> {
  readonly #peer: BrainPeer
  #range: Range | undefined
  #reading: AbortController | undefined
  #timer: number | undefined

  constructor(peer: BrainPeer) {
    super({ rows: [], undated: 0, range: undefined, failed: false })
    this.#peer = peer
  }

  readonly start = (): (() => void) => {
    const unsubscribe = this.#peer.on('inbox.changed', () => {
      // `??=` sets a timer only when none is pending, so several events within 250 ms end in one
      // refresh. The callback empties the field first, or no later event could set another timer.
      this.#timer ??= window.setTimeout(() => {
        this.#timer = undefined
        void this.refresh()
      }, QUIET_MS)
    })
    return () => {
      unsubscribe()
      clearTimeout(this.#timer)
      this.#timer = undefined
      this.#reading?.abort()
    }
  }

  readonly show = (range: Range): void => {
    this.#range = range
    void this.refresh()
  }

  readonly refresh = async (): Promise<void> => {
    const range = this.#range
    this.#reading?.abort()
    const reading = (this.#reading = new AbortController())
    // Until `show` was called there is no range, so an event that comes earlier reads nothing.
    if (!range) return
    try {
      const [open, done, undated] = await Promise.all([
        this.#read('open', range, reading.signal),
        this.#read('done', range, reading.signal),
        this.#peer.call('personalTodos.undatedCount', {}, { signal: reading.signal, timeoutMs: READ_MS }),
      ])
      if (!reading.signal.aborted) this.patch({ rows: [...open, ...done], undated, range, failed: false })
    } catch {
      if (!reading.signal.aborted) this.patch({ failed: true })
      // When one of the three calls fails, the others may still be running, and this ends them. It
      // comes after the check above, which would otherwise take the failure for an abort and not
      // show it.
      reading.abort()
    }
  }

  async #read(status: TodoStatus, range: Range, signal: AbortSignal): Promise<ListedPersonalTodo[]> {
    const all: ListedPersonalTodo[] = []
    for (let before: string | undefined; ; ) {
      signal.throwIfAborted()
      const page = await this.#peer.call('personalTodos.list', { status, ...range, limit: PAGE, ...(before !== undefined && { before }) }, { signal, timeoutMs: READ_MS })
      all.push(...page)
      if (page.length < PAGE) return all
      const last = page.at(-1)?.id
      // A full page that ends with the same id as the cursor would be asked for without end. The
      // error makes `refresh` set `failed`.
      if (last === before) throw new Error('personal_todo_cursor_stalled')
      before = last
    }
  }
}
