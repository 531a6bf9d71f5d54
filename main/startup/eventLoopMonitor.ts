import type { Logger } from '../log/logger.ts'

const TICK_MS = 1000
const LATE_MS = 500

/** Tells of every second that came late, because something kept the event loop busy; gives how to stop. */
export function monitorMainEventLoop(logger: Logger): () => void {
  let expected = performance.now() + TICK_MS
  const timer = setInterval(() => {
    const now = performance.now()
    const delayMs = Math.round(now - expected)
    expected = now + TICK_MS
    if (delayMs >= LATE_MS) logger.warn({ module: 'host', event: 'event_loop_delay', delayMs })
  }, TICK_MS).unref()
  return () => clearInterval(timer)
}
