import { errorCode } from '#platform/base/systemError.ts'

import type { Logger } from './logger.ts'

/** A fault by its kind, code and place. Its message stays out: that may hold anything. */
export function faultFacts(error: unknown): Readonly<Record<string, unknown>> {
  const [, at] = (error instanceof Error && /^ +at .*?([^/\\]+:\d+:\d+)\)?$/m.exec(error.stack ?? '')) || []
  return { error: error instanceof Error ? error.name : typeof error, code: errorCode(error), at }
}

/** Logs a fault that nobody can be told of. Only developers get all of it. */
export function logFault({ logger, dev }: { logger: Logger; dev: boolean }, entry: Readonly<Record<string, unknown>>, error: unknown): void {
  logger.error({ ...faultFacts(error), ...entry })
  if (dev && error instanceof Error) logger.error(error.stack ?? error.message)
}
