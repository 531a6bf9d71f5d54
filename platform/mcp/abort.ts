import { untilAborted } from '../base/wait.ts'

export function throwIfAborted(signal: AbortSignal): void {
  if (signal.aborted) throw abortError(signal)
}

/** The outcome of `work`, or a failure as soon as the signal aborts; the work itself goes on unheard. */
export async function abortable<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work
  try {
    return await untilAborted(work, signal)
  } catch (error) {
    throw signal.aborted && error === signal.reason ? abortError(signal) : error
  }
}

/** Aborts with the first of them; nothing when there is none. */
export function combineAbortSignals(...signals: readonly (AbortSignal | undefined)[]): AbortSignal | undefined {
  const given = signals.filter((signal) => signal !== undefined)
  return given.length > 1 ? AbortSignal.any(given) : given[0]
}

/** Whoever aborts may give any reason, but callers read messages. */
function abortError({ reason }: AbortSignal): Error {
  if (reason instanceof Error) return reason
  return new Error(reason === undefined || reason === null ? 'MCP request aborted' : String(reason))
}
