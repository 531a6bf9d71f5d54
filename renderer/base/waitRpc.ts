/**
 * Waits for an operation until the signal ends the waiting; a signal that is over already keeps it from starting.
 * The operation itself ends only if it was given the signal too.
 */
export async function waitRpc<Result>(operation: () => Promise<Result>, signal: AbortSignal): Promise<Result> {
  signal.throwIfAborted()
  const { promise: aborted, reject } = Promise.withResolvers<never>()
  const abort = (): void => reject(signal.reason)
  signal.addEventListener('abort', abort, { once: true })
  try {
    return await Promise.race([operation(), aborted])
  } finally {
    signal.removeEventListener('abort', abort)
  }
}
