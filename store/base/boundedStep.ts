/** The most rows that one step of the store's background work reads. */
export const maxStepRows = 128

const workMs = 12

/** Handles rows for a few milliseconds, so that no step keeps other writers waiting; gives how many it has handled. */
export function workThrough<T>(rows: Iterable<T>, handle: (row: T) => void): number {
  const start = performance.now()
  let handled = 0
  for (const row of rows) {
    handle(row)
    handled += 1
    if (performance.now() - start >= workMs) break
  }
  return handled
}
