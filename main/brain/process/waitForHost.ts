/*
 * Checks that the owner answers by asking for a state whose value is ignored. Timeouts are tried
 * again, with a growing pause in between: at worst three waits of 3000 ms and pauses of 500 and
 * 1000 ms, 10.5 s in all.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { sleep } from '#platform/base/wait.ts'

import type { Logger } from '../../log/logger.ts'
import type { HostPeer } from './hostLink.ts'

const ATTEMPTS = 3
const ATTEMPT_TIMEOUT_MS = 3_000
const PAUSE_MS = 500

/** Succeeds when the owner answers at all. Only silence is worth another try. */
export async function waitForHost(peer: HostPeer, logger: Logger, signal: AbortSignal): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    signal.throwIfAborted()
    const start = performance.now()
    logger.info({ module: 'startup', event: 'host_rpc_sent', attempt })
    try {
      await peer.call('host.backgroundState', undefined, { timeoutMs: ATTEMPT_TIMEOUT_MS, signal })
      logger.info({ module: 'startup', event: 'host_rpc_received', attempt, durationMs: Math.round(performance.now() - start) })
      return
    } catch (error) {
      const silent = error instanceof RpcError && error.code === RpcErrorCodes.timeout
      // An abort, an error other than a timeout, or the third timeout goes straight to the caller,
      // without a further pause.
      if (signal.aborted || !silent || attempt === ATTEMPTS) throw error
    }
    logger.warn({ module: 'startup', event: 'host_rpc_retry', attempt })
    await sleep(PAUSE_MS * attempt, signal)
  }
}
