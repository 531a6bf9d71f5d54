/** A key ring that was slow or locked is mostly back by then. */
const PATIENCE_MS = 30_000

/** Tells the person when saved keys can't be read and only a restart may help. */
export interface KeyringRecovery {
  /** The key ring did not work. */
  failed(): void
  healthy(): void
  /** Somebody wants a saved key: without one, a missing key ring is no news. */
  wanted(): void
  dispose(): void
}

export function createKeyringRecovery(notice: (raised: boolean) => void): KeyringRecovery {
  let isWanted = false
  let timer: NodeJS.Timeout | undefined
  let raised = false
  const tell = (value: boolean): void => {
    if (value !== raised) notice(value)
    raised = value
  }
  return {
    failed() {
      timer ??= setTimeout(() => {
        timer = undefined
        tell(isWanted)
      }, PATIENCE_MS)
    },
    healthy() {
      clearTimeout(timer)
      timer = undefined
      tell(false)
    },
    wanted() {
      isWanted = true
    },
    dispose: () => clearTimeout(timer),
  }
}
