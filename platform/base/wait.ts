/** Waits, or fails with the signal's reason as soon as it aborts. */
export async function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>()
  // The global timer, unlike the one that gives a promise, is one that tests can advance.
  const timer = setTimeout(resolve, ms)
  try {
    await (signal ? untilAborted(promise, signal) : promise)
  } finally {
    clearTimeout(timer)
  }
}

/** The outcome of `work`, or the signal's reason when that aborts first; the work itself goes on. */
export async function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  const { promise: aborted, reject } = Promise.withResolvers<never>()
  const onAbort = (): void => reject(signal.reason)
  signal.addEventListener('abort', onAbort, { once: true })
  if (signal.aborted) onAbort()
  try {
    return await Promise.race([aborted, work])
  } finally {
    signal.removeEventListener('abort', onAbort)
  }
}
