import type { ListedPersonalTodo } from '#contract/todos/methods.ts'
import type { PersonalTodo, TodoStatus } from '#contract/todos/todo.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'
import { keepRecords } from '../base/stores/unchanged.ts'

export const PAGE = 30
const READ_MS = 15_000
const QUIET_MS = 250

/** Where the next page starts: a place in the order of the statuses, and the last one that was read of that status. */
export interface TodoCursor {
  index: number
  before?: string
}

export interface TodoPage {
  rows: ListedPersonalTodo[]
  next: TodoCursor | undefined
}

/** Reads one status after the other until there is a page of them. */
export async function todoPage(peer: Pick<BrainPeer, 'call'>, statuses: readonly TodoStatus[], start: TodoCursor, signal: AbortSignal): Promise<TodoPage> {
  const rows: ListedPersonalTodo[] = []
  for (let { index, before }: TodoCursor = start; ; before = undefined) {
    const status = statuses[index]
    if (!status) return { rows, next: undefined }
    const page = await peer.call('personalTodos.list', { status, limit: PAGE, ...(before !== undefined && { before }) }, { signal, timeoutMs: READ_MS })
    rows.push(...page)
    const last = page.at(-1)
    if (last && page.length === PAGE) return { rows, next: { index, before: last.id } }
    index++
    if (rows.length >= PAGE && index < statuses.length) return { rows, next: { index } }
  }
}

export interface TodoListState {
  rows: readonly ListedPersonalTodo[]
  /** The row before which those begin that were done when the list was last put in order. */
  firstDone: string | undefined
  /** Missing until they were read once. */
  counts: Readonly<Record<TodoStatus, number>> | undefined
  next: TodoCursor | undefined
  loading: boolean
  failed: boolean
}

/**
 * The todos of some statuses, for as long as somebody looks at them. While they are held, what has changed is shown in its
 * place, and what is new or in another place waits: no row moves from under the pointer.
 */
export class TodoList extends Store<TodoListState> {
  readonly #peer: BrainPeer
  readonly #statuses: readonly TodoStatus[]
  #over = new AbortController()
  #timer: number | undefined
  #reading: AbortController | undefined
  #refreshed: Promise<void> = Promise.resolve()
  /** More was asked for, whatever else is read meanwhile. */
  #wantsMore = false
  #isHeld = false
  #waiting: TodoPage | undefined

  constructor(peer: BrainPeer, statuses: readonly TodoStatus[]) {
    super({ rows: [], firstDone: undefined, counts: undefined, next: undefined, loading: true, failed: false })
    this.#peer = peer
    this.#statuses = statuses
  }

  readonly start = (): (() => void) => {
    this.#over = new AbortController()
    const unsubscribe = this.#peer.on('inbox.changed', () => {
      this.#timer ??= window.setTimeout(() => {
        this.#timer = undefined
        void this.refresh()
      }, QUIET_MS)
    })
    void this.refresh()
    return () => {
      this.#over.abort()
      clearTimeout(this.#timer)
      this.#timer = undefined
      unsubscribe()
    }
  }

  /** Reads again as far as the person has come. */
  readonly refresh = (): Promise<void> => (this.#refreshed = this.#readAll())

  /** A failure keeps the place, so that the next press goes on from it. */
  readonly loadMore = async (): Promise<void> => {
    this.patch({ loading: true, failed: false })
    await this.#refreshed
    const { next } = this.getSnapshot()
    if (!next || this.#wantsMore) return
    const signal = this.#begin()
    this.#wantsMore = true
    try {
      const page = await todoPage(this.#peer, this.#statuses, next, signal)
      if (signal.aborted) return
      const { rows } = this.getSnapshot()
      const known = new Set(rows.map(({ id }) => id))
      const added = page.rows.filter(({ id }) => !known.has(id))
      this.patch({ rows: [...rows, ...added], firstDone: this.getSnapshot().firstDone ?? firstDone(rows, added), next: page.next, loading: false })
    } catch {
      if (!signal.aborted) this.patch({ loading: false, failed: true })
    }
    if (!signal.aborted) this.#wantsMore = false
  }

  readonly hold = (isHeld: boolean): void => {
    this.#isHeld = isHeld
    if (!isHeld && this.#waiting) this.#take(this.#waiting)
  }

  readonly record = (todo: PersonalTodo): void => {
    this.patch({ rows: this.getSnapshot().rows.map((row) => (row.id === todo.id ? { ...row, ...todo } : row)) })
  }

  readonly remove = (id: string): void => {
    this.patch({ rows: this.getSnapshot().rows.filter((row) => row.id !== id) })
  }

  async #readAll(): Promise<void> {
    const signal = this.#begin()
    const wanted = this.getSnapshot().rows.length + (this.#wantsMore ? PAGE : 0)
    const counted = this.#peer.call('personalTodos.counts', {}, { signal, timeoutMs: READ_MS }).catch(() => undefined)
    try {
      const page = await todoPage(this.#peer, this.#statuses, { index: 0 }, signal)
      while (page.next && page.rows.length < wanted) {
        const { rows, next } = await todoPage(this.#peer, this.#statuses, page.next, signal)
        page.rows.push(...rows)
        page.next = next
      }
      const counts = await counted
      if (signal.aborted) return
      this.patch({ loading: false, failed: false, ...(counts && { counts }) })
      this.#take(page)
    } catch {
      if (!signal.aborted) this.patch({ loading: false, failed: true })
    }
    if (!signal.aborted) this.#wantsMore = false
  }

  /** What was being read before is of no use any longer. */
  #begin(): AbortSignal {
    this.#reading?.abort()
    this.#reading = new AbortController()
    this.#waiting = undefined
    return AbortSignal.any([this.#over.signal, this.#reading.signal])
  }

  #take(page: TodoPage): void {
    const { rows } = this.getSnapshot()
    const isMoving = this.#isHeld && rows.length > 0
    this.#waiting = isMoving ? page : undefined
    if (!isMoving) return this.patch({ rows: keepRecords(rows, page.rows, ({ id }) => id), firstDone: firstDone([], page.rows), next: page.next })
    const read = new Map(page.rows.map((row) => [row.id, row]))
    this.patch({ rows: keepRecords(rows, rows.map((row) => read.get(row.id) ?? row), ({ id }) => id) })
  }
}

/** Where only one status is listed, nothing begins. */
function firstDone(before: readonly ListedPersonalTodo[], rows: readonly ListedPersonalTodo[]): string | undefined {
  const index = rows.findIndex(({ status }) => status === 'done')
  return index > 0 || before.length > 0 ? rows[index]?.id : undefined
}
