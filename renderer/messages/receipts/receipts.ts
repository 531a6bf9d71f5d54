import { useEffect, useSyncExternalStore } from 'react'

import type { RunReceipt } from '#contract/receipts/receipt.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'

export interface ReceiptEntry {
  /** Stays when reading it again fails. */
  data?: RunReceipt
  error?: true
}

interface Kept {
  entry: ReceiptEntry
  /** How many cards show it. */
  viewers: number
  reading?: AbortController | undefined
}

const MAX_KEPT = 100
const READ_MS = 30_000

/** The receipts of runs, each read once for all that show it, and again when something changes it. */
export class Receipts {
  readonly #peer: BrainPeer
  readonly #runs = new Map<string, Kept>()
  readonly #listeners = new Set<() => void>()
  readonly #subscriptions: readonly (() => void)[]

  constructor(peer: BrainPeer) {
    this.#peer = peer
    this.#subscriptions = [
      peer.on('chat.done', ({ runId }) => this.reload(runId)),
      peer.on('chat.error', ({ runId }) => this.reload(runId)),
      peer.on('changes.changed', ({ runId }) => this.reload(runId)),
      peer.on('execution.task.changed', ({ parentRunId }) => this.reload(parentRunId)),
    ]
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  readonly peek = (runId: string): ReceiptEntry | undefined => this.#runs.get(runId)?.entry

  /** Reads a run's receipt, and keeps it at least until the returned function is called. */
  show(runId: string): () => void {
    const kept = this.#runs.get(runId) ?? { entry: {}, viewers: 0 }
    kept.viewers += 1
    this.#runs.delete(runId)
    this.#runs.set(runId, kept)
    if (!kept.entry.data && !kept.reading) void this.#read(runId, kept)
    return () => {
      kept.viewers -= 1
      const unseen = [...this.#runs].filter(([, { viewers }]) => viewers === 0)
      for (const [id, { reading }] of unseen.slice(0, Math.max(0, unseen.length - MAX_KEPT))) {
        reading?.abort()
        this.#runs.delete(id)
      }
    }
  }

  reload(runId: string | null | undefined): void {
    const kept = runId ? this.#runs.get(runId) : undefined
    if (runId && kept) void this.#read(runId, kept)
  }

  dispose(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe()
    for (const { reading } of this.#runs.values()) reading?.abort()
  }

  async #read(runId: string, kept: Kept): Promise<void> {
    kept.reading?.abort()
    const { signal } = (kept.reading = new AbortController())
    const end = (entry: ReceiptEntry): void => {
      if (signal.aborted) return
      kept.reading = undefined
      kept.entry = entry
      for (const listener of this.#listeners) listener()
    }
    try {
      end({ data: await this.#peer.call('runs.receipt', { runId }, { signal, timeoutMs: READ_MS }) })
    } catch (error) {
      // A brain of another version may know no receipts.
      const isUnknown = error instanceof RpcError && error.code === RpcErrorCodes.methodNotFound
      end(isUnknown ? {} : { ...kept.entry, error: true })
    }
  }
}

const receiptsOf = perPeer((peer) => new Receipts(peer), (receipts) => receipts.dispose())

const never = () => () => {}

/** A run's receipt for as long as a component shows it. */
export function useRunReceipt(runId: string): ReceiptEntry & { reload: () => void } {
  const { peer } = useRpc()
  const receipts = peer && receiptsOf(peer)
  useEffect(() => receipts?.show(runId), [receipts, runId])
  const entry = useSyncExternalStore(receipts?.subscribe ?? never, () => receipts?.peek(runId))
  return { ...entry, reload: () => receipts?.reload(runId) }
}
