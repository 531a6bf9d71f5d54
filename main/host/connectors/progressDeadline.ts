const SILENCE_MS = 60_000
const TOTAL_MS = 100 * 60_000

/** Ends work that makes no progress any more, however long it may take as a whole. */
export function progressDeadline(signal: AbortSignal): { readonly signal: AbortSignal; touch(): void } & Disposable {
  const silent = new AbortController()
  const expire = (): void => silent.abort(new DOMException('Work timed out', 'TimeoutError'))
  const total = setTimeout(expire, TOTAL_MS).unref()
  const silence = setTimeout(expire, SILENCE_MS).unref()
  return {
    signal: AbortSignal.any([signal, silent.signal]),
    touch: () => void silence.refresh(),
    [Symbol.dispose]() {
      clearTimeout(total)
      clearTimeout(silence)
    },
  }
}
