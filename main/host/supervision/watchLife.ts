import { sleep } from '#platform/base/wait.ts'

import type { Logger } from '../../log/logger.ts'
import { createStartupWatchdog, type CpuProbe } from './startupWatchdog.ts'
import { MIN_CPU_SECONDS } from './watchStart.ts'

const PAUSE_MS = 30_000
/** A slow disk or a long transaction may hold the answer up. */
const STANDSTILL_MS = 60_000
/** For so many minutes, a brain may compute without answering anybody. */
const MAX_EXTENSIONS = 10

export interface WatchedLife {
  /** Settles when the brain has answered, whatever it says. */
  readonly ask: () => Promise<unknown>
  readonly cpuSeconds: CpuProbe['cpuSeconds']
  readonly kill: () => void
  readonly logger: Logger
  /** Ends the watch. */
  readonly signal: AbortSignal
}

/** Kills a running brain that has come to a standstill, so that another takes its place. */
export async function watchLife({ ask, cpuSeconds, kill, logger, signal }: WatchedLife): Promise<void> {
  const hanging = ({ idleMs }: { idleMs: number }): void => {
    logger.error({ module: 'host', event: 'brain_hangs', idleMs })
    kill()
  }
  while (!signal.aborted) {
    const watchdog = createStartupWatchdog(STANDSTILL_MS, hanging, {
      cpuSeconds,
      minCpuSeconds: MIN_CPU_SECONDS,
      maxExtensions: MAX_EXTENSIONS,
      extended: ({ idleMs }) => logger.warn({ module: 'host', event: 'brain_busy', idleMs }),
    })
    const stop = (): void => watchdog.stop()
    signal.addEventListener('abort', stop, { once: true })
    await ask().catch(() => {})
    stop()
    signal.removeEventListener('abort', stop)
    await sleep(PAUSE_MS, signal).catch(() => {})
  }
}
