import type { ShellApp, ShellChild } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import { createStartupWatchdog, type StartupWatchdog } from './startupWatchdog.ts'

const STANDSTILL_MS = 15_000
/** A brain that computes may take this many periods more, for example to migrate a large database. */
const MAX_EXTENSIONS = 20
/** On a busy machine even a brain that computes all the time gets little of it; one that stands still uses next to nothing. */
export const MIN_CPU_SECONDS = 0.2

export interface WatchedStart {
  readonly child: ShellChild
  /** The launch's number in the log. */
  readonly launch: number
  /** On the monotonic clock. */
  readonly forkedAt: number
  readonly app: Pick<ShellApp, 'cpuSeconds'>
  readonly logger: Logger
  /** Nothing was reported, but the brain works. */
  readonly onWorking: (phase: string) => void
}

/** Kills a brain whose start stands still. */
export function watchStart({ child, launch, forkedAt, app, logger, onWorking }: WatchedStart): StartupWatchdog {
  const entry = { module: 'startup', launch }
  return createStartupWatchdog(
    STANDSTILL_MS,
    (standstill) => {
      const spawnToTimeoutMs = Math.round(performance.now() - forkedAt)
      logger.error({ ...entry, event: 'brain_startup_timeout', ...standstill, spawnToTimeoutMs })
      child.kill()
    },
    {
      cpuSeconds: async () => child.pid === undefined ? undefined : app.cpuSeconds(child.pid),
      minCpuSeconds: MIN_CPU_SECONDS,
      maxExtensions: MAX_EXTENSIONS,
      extended({ cpuSeconds, ...extension }) {
        onWorking(extension.afterPhase)
        logger.warn({ ...entry, event: 'brain_startup_slow', ...extension, cpuSeconds: Math.round(cpuSeconds * 10) / 10 })
      },
    },
  )
}
