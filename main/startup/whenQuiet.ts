const FIRST_CHECK_MS = 30_000
const QUIET_MS = 5_000
const MAX_WAIT_MS = 600_000

/** Runs work that can wait: after five seconds in which nothing went on, or else after ten minutes. Gives how to call it off. */
export function whenQuiet(quietForMs: () => number, work: () => void): () => void {
  const start = performance.now()
  const check = (): void => {
    const quiet = quietForMs()
    if (quiet >= QUIET_MS || performance.now() - start >= MAX_WAIT_MS) work()
    else timer = setTimeout(check, QUIET_MS - quiet + 250).unref()
  }
  let timer = setTimeout(check, FIRST_CHECK_MS).unref()
  return () => clearTimeout(timer)
}
