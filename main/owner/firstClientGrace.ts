/** Ends an owner that was started for a window which never came. */
export interface FirstClientGrace {
  /** The brain is ready, and nobody has attached yet. */
  arm: () => void
  /** Somebody asked how the owner is, and so means to attach. */
  polled: () => void
  /** For good: somebody came, or the owner ends. */
  dispose: () => void
}

export function createFirstClientGrace(graceMs: number, onUnused: () => void): FirstClientGrace {
  let timer: NodeJS.Timeout | undefined
  let disposed = false
  let polledAt = -Infinity
  const check = (): void => {
    if (performance.now() - polledAt < graceMs) arm()
    else onUnused()
  }
  const arm = (): void => {
    clearTimeout(timer)
    if (!disposed) timer = setTimeout(check, graceMs)
  }
  return {
    arm,
    polled() {
      polledAt = performance.now()
    },
    dispose() {
      disposed = true
      clearTimeout(timer)
    },
  }
}
