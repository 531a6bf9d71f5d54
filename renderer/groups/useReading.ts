import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'

import { type BrainPeer, isDisconnected, useRpc } from '../base/rpc.ts'
import { keepEqual } from '../base/stores/unchanged.ts'

export interface Reading<Data> {
  /** Stays while it is read again, and when that fails. */
  data?: Data | undefined
  failed: boolean
  /** Reads it again soon: once for all that happens in a moment. */
  again: () => void
}

const QUIET_MS = 250

/**
 * Something that the brain tells of a group. Another key begins anew, and without one nothing is read; another `extent` reads again
 * what is shown meanwhile.
 */
export function useReading<Data>(
  key: string | undefined,
  read: (peer: BrainPeer, signal: AbortSignal) => Promise<Data>,
  extent?: string,
): Reading<Data> {
  const { peer } = useRpc()
  const [known, setKnown] = useState<{ key: string; data?: Data; failed: boolean }>()
  const [revision, setRevision] = useState(0)
  const timer = useRef<number>(undefined)
  const readNow = useEffectEvent(read)

  useEffect(() => {
    if (!peer || key === undefined) return
    const reading = new AbortController()
    const { signal } = reading
    const settle = (change: { data?: Data; failed: boolean }): void => {
      if (signal.aborted) return
      setKnown((last) => {
        const before = last?.key === key ? last : undefined
        return { ...before, key, ...change, ...('data' in change && { data: keepEqual(before?.data, change.data) }) }
      })
    }
    readNow(peer, signal).then((data) => settle({ data, failed: false }), (error) => !isDisconnected(error) && settle({ failed: true }))
    return () => reading.abort()
  }, [peer, key, revision, extent])

  const again = useCallback(() => {
    timer.current ??= window.setTimeout(() => {
      timer.current = undefined
      setRevision((now) => now + 1)
    }, QUIET_MS)
  }, [])
  useEffect(() => () => clearTimeout(timer.current), [])
  const current = known?.key === key ? known : undefined
  return { data: current?.data, failed: current?.failed ?? false, again }
}
