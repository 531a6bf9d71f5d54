/*
 * Reads one record from the peer and reports its value, failure and progress. The peer and `key`
 * together name a reading: when either changes, the effect aborts the old one and starts the next,
 * and the result counts as current once both match.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { type BrainPeer, useRpc } from '../base/rpc.ts'

const RECORD_MS = 20_000

export interface EvidenceRecord<Value> {
  /** Stays while it is read anew. */
  readonly value: Value | undefined
  readonly error: boolean
  readonly busy: boolean
  readonly retry: () => void
}

/** Reads one record whole, again with each revision. `read` fails when the answer isn't about what was asked for. */
export function useEvidenceRecord<Value>(revision: number, read: (peer: BrainPeer, options: { signal: AbortSignal; timeoutMs: number }) => Promise<Value>): EvidenceRecord<Value> {
  const { peer } = useRpc()
  const [attempt, setAttempt] = useState(0)
  const [state, setState] = useState<{ peer: BrainPeer; key: string; value?: Value | undefined; failed: boolean }>()
  // Joins both reasons to read again: at revision 3, a first retry turns `3:0` into `3:1`.
  const key = `${revision}:${attempt}`
  // Calls the latest `read` without making it a dependency, so callers may pass a new function in
  // each render.
  const readNow = useEffectEvent(read)
  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    readNow(peer, { signal, timeoutMs: RECORD_MS }).then(
      (value) => signal.aborted || setState({ peer, key, value, failed: false }),
      () => signal.aborted || setState({ peer, key, failed: true }),
    )
    return () => reading.abort()
  }, [peer, key])
  const isCurrent = state?.peer === peer && state?.key === key
  return { value: state?.value, error: !peer || (isCurrent && state.failed), busy: peer !== undefined && !isCurrent, retry: () => setAttempt(attempt + 1) }
}
