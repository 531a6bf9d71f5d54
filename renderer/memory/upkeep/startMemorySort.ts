import type { MemorySortResult } from '#contract/memory/upkeepMethods.ts'

import type { BrainPeer } from '../../base/rpc.ts'

export interface MemorySort {
  readonly result: Promise<MemorySortResult>
  /** Answers once nothing is done any longer. */
  readonly cancel: () => Promise<void>
}

/** Begins to move memories to where they belong. Whatever ends the waiting for it also ends the work. */
export function startMemorySort(peer: BrainPeer): MemorySort {
  const runId = crypto.randomUUID()
  const waiting = new AbortController()
  let cancelling: Promise<void> | undefined
  const cancel = (): Promise<void> =>
    (cancelling ??= peer.call('memory.cancelSortIntoPlace', { runId }).then(() => waiting.abort()))
  const result = peer.call('memory.sortIntoPlace', { ownerInitiated: true, runId }, { signal: waiting.signal }).catch(async (error: unknown) => {
    await cancel()
    throw error
  })
  return { result, cancel }
}
