import { isDiskFull } from '#platform/base/systemError.ts'
import { sleep } from '#platform/base/wait.ts'

import type { Brain } from '../brain.ts'

const RETRY_MS = 1000

/** Does some work of a run that writes to the store. On a full disk it is tried until there is room, or the signal aborts. */
export async function whenRoom<Result>({ logger }: Brain, runId: string, signal: AbortSignal, write: () => Result): Promise<Result> {
  for (let isFirst = true; ; isFirst = false) {
    try {
      return write()
    } catch (error) {
      if (!isDiskFull(error) || signal.aborted) throw error
      if (isFirst) logger.warn({ module: 'run', event: 'run_waits_for_disk', runId })
    }
    await sleep(RETRY_MS, signal).catch(() => {})
  }
}
