/*
 * Runs the caller's load function against the peer and stores the outcome with the peer, function
 * and round it belongs to. Whether it is loading is worked out by comparing these with the present
 * ones. Callers must pass a stable function, as a new one on each render would start a new read
 * each time.
 */
import { useCallback, useEffect, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { connectorError } from './connectorError.ts'

const READ_MS = 15_000

export interface ConnectorRead<Value> {
  /** What was read last with these inputs. It stays while the same is read again. */
  value: Value | undefined
  error: TextKey | undefined
  loading: boolean
  refresh: () => void
}

type Load<Value> = (peer: BrainPeer, signal: AbortSignal) => Promise<Value>

interface Settled<Value> {
  peer: BrainPeer
  load: Load<Value>
  round: string
  value?: Value | undefined
  error?: TextKey
}

/** Reads something from the brain, and again whenever the snapshot changes. Another function reads something else. */
export function useConnectorRead<Value>(load: Load<Value>, snapshot = 0): ConnectorRead<Value> {
  const { peer } = useRpc()
  const [asked, setAsked] = useState(0)
  const [settled, setSettled] = useState<Settled<Value>>()
  // A refresh and a new snapshot both change this string, which starts the effect again.
  const round = `${asked}/${snapshot}`
  useEffect(() => {
    if (!peer) return undefined
    const dropped = new AbortController()
    // Only the dropped signal silences an outcome; the time limit still arrives as an error.
    load(peer, AbortSignal.any([dropped.signal, AbortSignal.timeout(READ_MS)])).then(
      (value) => dropped.signal.aborted || setSettled({ peer, load, round, value }),
      (failure: unknown) => {
        if (dropped.signal.aborted) return
        // The last value stays beside the error only if the same peer and function gave it.
        setSettled((last) => ({ peer, load, round, error: connectorError(failure), value: last?.peer === peer && last.load === load ? last.value : undefined }))
      },
    )
    return () => dropped.abort()
  }, [peer, load, round])
  const refresh = useCallback(() => setAsked((count) => count + 1), [])
  const current = settled?.peer === peer && settled?.load === load ? settled : undefined
  const loading = peer !== undefined && current?.round !== round
  return { value: current?.value, error: peer ? (loading ? undefined : current?.error) : 'connectors.offline', loading, refresh }
}
