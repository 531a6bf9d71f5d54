/*
 * Gives components the receipt of a run from a store shared per peer, which reads it over RPC and
 * reads it again when an event names that run.
 */
import type { RunReceipt } from '#contract/receipts/receipt.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { RunReadings, useRunReading } from '../../base/stores/runReadings.ts'

const READ_MS = 30_000

export class Receipts extends RunReadings<RunReceipt> {
  constructor(peer: BrainPeer) {
    // The second argument lists the subscriptions that call for a new reading. A changed task
    // reloads its parent's receipt, not one of its own.
    super(
      (runId, signal) => peer.call('runs.receipt', { runId }, { signal, timeoutMs: READ_MS }),
      (reload) => [
        peer.on('chat.done', ({ runId }) => reload(runId)),
        peer.on('chat.error', ({ runId }) => reload(runId)),
        peer.on('changes.changed', ({ runId }) => reload(runId)),
        peer.on('execution.task.changed', ({ parentRunId }) => reload(parentRunId)),
      ],
    )
  }
}

const receiptsOf = perPeer((peer) => new Receipts(peer), (receipts) => receipts.dispose())

export function useRunReceipt(runId: string) {
  const { peer } = useRpc()
  // Without a peer there is no store, and `useRunReading` gets the missing peer instead.
  return useRunReading(peer && receiptsOf(peer), runId)
}
