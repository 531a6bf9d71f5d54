import type { ShellChild } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'

const GRACE_MS = 90_000
const KILL_MS = 3_000

/** Asks a brain to stop, and kills it when it doesn't. Fails with "Brain exit unconfirmed" when even that shows no effect. */
export async function retireBrain(child: ShellChild, logger: Logger): Promise<void> {
  const { promise: exited, resolve, reject } = Promise.withResolvers<void>()
  const unsubscribe = child.onExit(() => resolve())
  let timer = setTimeout(() => {
    logger.warn('brain graceful stop timeout, forcing exit')
    timer = setTimeout(() => reject(new Error('Brain exit unconfirmed')), KILL_MS)
    try {
      child.kill()
    } catch {
      logger.warn('brain force stop unavailable')
    }
  }, GRACE_MS)
  try {
    try {
      child.post({ type: 'stop' })
    } catch {
      logger.warn('brain stop message unavailable')
    }
    await exited
  } finally {
    clearTimeout(timer)
    unsubscribe()
  }
}
