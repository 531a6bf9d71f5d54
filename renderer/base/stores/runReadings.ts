import { useEffect, useSyncExternalStore } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

export interface RunReading<Data> {
  /** Stays when reading it again fails. */
  data?: Data
  error?: true
}

interface Kept<Data> {
  entry: RunReading<Data>
  /** How many places show it. */
  viewers: number
  reading?: AbortController | undefined
}

const MAX_KEPT = 100

/** What is told of runs, each read once for all that show it, and again when something changes it. */
export class RunReadings<Data> {
  readonly #readRun: (runId: string, signal: AbortSignal) => Promise<Data>
  readonly #runs = new Map<string, Kept<Data>>()
  readonly #listeners = new Set<() => void>()
  readonly #subscriptions: readonly (() => void)[]

  /** `follow` subscribes to what makes a run's reading old. */
  constructor(
    read: (runId: string, signal: AbortSignal) => Promise<Data>,
    follow: (reload: (runId: string | null | undefined) => void) => readonly (() => void)[],
  ) {
    this.#readRun = read
    this.#subscriptions = follow((runId) => this.reload(runId))
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  readonly peek = (runId: string): RunReading<Data> | undefined => this.#runs.get(runId)?.entry

  /** Reads what is told of a run, and keeps it at least until the returned function is called. */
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

  async #read(runId: string, kept: Kept<Data>): Promise<void> {
    kept.reading?.abort()
    const { signal } = (kept.reading = new AbortController())
    const end = (entry: RunReading<Data>): void => {
      if (signal.aborted) return
      kept.reading = undefined
      kept.entry = entry
      for (const listener of this.#listeners) listener()
    }
    try {
      end({ data: await this.#readRun(runId, signal) })
    } catch (error) {
      // A brain of another version may not tell this.
      const isUnknown = error instanceof RpcError && error.code === RpcErrorCodes.methodNotFound
      end(isUnknown ? {} : { ...kept.entry, error: true })
    }
  }
}

const never = () => () => {}

/** What is told of a run, for as long as a component shows it. */
export function useRunReading<Data>(readings: RunReadings<Data> | undefined, runId: string): RunReading<Data> & { reload: () => void } {
  useEffect(() => readings?.show(runId), [readings, runId])
  const entry = useSyncExternalStore(readings?.subscribe ?? never, () => readings?.peek(runId))
  return { ...entry, reload: () => readings?.reload(runId) }
}
