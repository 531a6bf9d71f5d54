import { sleep } from '#platform/base/wait.ts'

import { processAlive } from '../startup/processes.ts'

export interface ClientLifetimeOptions {
  /** Whether the owner ends with its last window. */
  effectiveStop: () => boolean
  /** Tells the brain that no window is left. */
  drain: () => Promise<void>
  stop: () => Promise<void>
  failed: () => void
  reconnectGraceMs?: number
}

/** Decides when the owner may go on without a window, and when it ends with the last one. */
export interface ClientLifetime {
  readonly size: number
  attach: (id: string) => void
  /** With `stop` the owner ends whatever its exit behaviour, and whoever else is attached. */
  detach: (id: string, stop?: boolean) => Promise<void>
  /** The connection broke: the window may be back in a moment, or its process may be gone. */
  disconnected: (id: string, pid: number) => Promise<void>
  dispose: () => void
}

export const RECONNECT_GRACE_MS = 20_000
const STOP_DELAY_MS = 25
const WATCH_MS = 1000
const GRACE_PROBE_MS = 250

export function createBackgroundClientLifetime(options: ClientLifetimeOptions): ClientLifetime {
  const { effectiveStop, drain, stop, failed, reconnectGraceMs = RECONNECT_GRACE_MS } = options
  const disposal = new AbortController()
  const attached = new Set<string>()
  const watches = new Map<number, NodeJS.Timeout>()
  let stopTimer: NodeJS.Timeout | undefined

  const needsNobody = (): boolean => disposal.signal.aborted || attached.size > 0

  function requestStop(): void {
    clearTimeout(stopTimer)
    if (!disposal.signal.aborted) stopTimer = setTimeout(() => void stop().catch(failed), STOP_DELAY_MS)
  }

  /** Ends the owner once the process of a lost window is gone. */
  function watch(pid: number): void {
    clearTimeout(watches.get(pid))
    watches.delete(pid)
    if (needsNobody()) return
    if (!processAlive(pid)) return requestStop()
    watches.set(pid, setTimeout(watch, WATCH_MS, pid).unref())
  }

  async function waitForReturn(pid: number): Promise<void> {
    const deadline = performance.now() + reconnectGraceMs
    while (!needsNobody() && processAlive(pid) && performance.now() < deadline) {
      await sleep(Math.min(GRACE_PROBE_MS, reconnectGraceMs), disposal.signal).catch(() => {})
    }
  }

  return {
    get size() {
      return attached.size
    },
    attach(id) {
      attached.add(id)
      for (const timer of watches.values()) clearTimeout(timer)
      watches.clear()
    },
    async detach(id, explicitStop = false) {
      attached.delete(id)
      if (explicitStop || (attached.size === 0 && effectiveStop())) requestStop()
      else if (!needsNobody()) await drain()
    },
    async disconnected(id, pid) {
      const wasAttached = attached.delete(id)
      if (needsNobody()) return
      if (effectiveStop()) watch(pid)
      if (!wasAttached) return
      await waitForReturn(pid)
      if (!needsNobody()) await drain()
    },
    dispose() {
      disposal.abort()
      clearTimeout(stopTimer)
      for (const timer of watches.values()) clearTimeout(timer)
      attached.clear()
    },
  }
}
