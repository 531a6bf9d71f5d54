import { faultFacts } from './fault.ts'
import type { Logger } from './logger.ts'

/** Logs the fault that is about to end this process. */
export function logCrashes(logger: Logger): void {
  process.on('uncaughtExceptionMonitor', (error: unknown, origin) => {
    logger.error({ module: 'process', event: 'crashed', origin, ...faultFacts(error) })
  })
}
