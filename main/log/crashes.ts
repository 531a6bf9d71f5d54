import type { Logger } from './logger.ts'

/** Logs the fault that is about to end this process by its kind and place. Its message stays out: that may hold anything. */
export function logCrashes(logger: Logger): void {
  process.on('uncaughtExceptionMonitor', (error: unknown, origin) => {
    const [, at] = (error instanceof Error && /^ +at .*?([^/\\]+:\d+:\d+)\)?$/m.exec(error.stack ?? '')) || []
    logger.error({ module: 'process', event: 'crashed', origin, error: error instanceof Error ? error.name : typeof error, at })
  })
}
