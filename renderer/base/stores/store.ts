import { useRef, useSyncExternalStore } from 'react'

/** What components can follow. The state is the same object until it changes. */
export interface Readable<State> {
  getSnapshot: () => State
  subscribe: (listener: () => void) => () => void
}

/** State outside of components: it outlives them, and only those that read a changed part of it are drawn again. */
export class Store<State extends object> implements Readable<State> {
  #state: State
  readonly #listeners = new Set<() => void>()

  constructor(state: State) {
    this.#state = state
  }

  readonly getSnapshot = (): State => this.#state

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => {
      if (this.#listeners.delete(listener) && !this.isFollowed) this.unfollowed()
    }
  }

  get isFollowed(): boolean {
    return this.#listeners.size > 0
  }

  /** Nobody looks at it any longer. */
  protected unfollowed(): void {}

  patch(change: Partial<State>): void {
    const next = { ...this.#state, ...change }
    if (isSame(this.#state, next)) return
    this.#state = next
    for (const listener of this.#listeners) listener()
  }
}

/**
 * A part of a store's state, for components. The part may be made anew by each call, such as `({ a, b }) => ({ a, b })` or a
 * filtered list: as long as it holds the same values it counts as unchanged.
 */
export function useStore<State, Part>(store: Readable<State>, select: (state: State) => Part): Part {
  const last = useRef<{ part: Part }>(undefined)
  return useSyncExternalStore(store.subscribe, () => {
    const part = select(store.getSnapshot())
    if (last.current && isSame(last.current.part, part)) return last.current.part
    last.current = { part }
    return part
  })
}

/** Whether two values are one, or lists or plain objects of the same values. */
function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (!isPlain(one) || !isPlain(other) || Array.isArray(one) !== Array.isArray(other)) return false
  const keys = Object.keys(one)
  return keys.length === Object.keys(other).length && keys.every((key) => Object.hasOwn(other, key) && Object.is(one[key], other[key]))
}

function isPlain(value: unknown): value is Readonly<Record<string, unknown>> {
  if (typeof value !== 'object' || value === null) return false
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === Array.prototype
}
