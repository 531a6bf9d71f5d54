/*
 * Waits for one sign-in at a time: begin sets the id, the effect asks the peer for the outcome,
 * and the end clears the id, notes a failure and calls ended. With forget the wait is aborted and
 * ended is not called.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { useRpc } from '../../base/rpc.ts'

export interface Authorization {
  /** The sign-in that is open in the browser. */
  id: string | undefined
  failed: boolean
  begin: (id: string) => void
  forget: () => void
}

/** Follows a sign-in in the browser to its end, however it ends. */
export function useAuthorization(ended: () => void): Authorization {
  const { peer } = useRpc()
  const [id, setId] = useState<string>()
  const [failed, setFailed] = useState(false)
  // Calls the newest callback without being a dependency; otherwise a new function on each render
  // would restart the wait.
  const tellEnd = useEffectEvent(ended)
  useEffect(() => {
    if (!peer || id === undefined) return undefined
    const waiting = new AbortController()
    const end = (hasFailed: boolean): void => {
      // After a cleanup a late answer must not end the sign-in that came next.
      if (waiting.signal.aborted) return
      setFailed(hasFailed)
      setId(undefined)
      tellEnd()
    }
    peer.call('connectors.waitAuthorization', { authorizationId: id }, { signal: waiting.signal }).then(({ status }) => end(status === 'failed'), () => end(true))
    return () => waiting.abort()
  }, [peer, id])
  return {
    id,
    failed,
    begin(next) {
      setFailed(false)
      setId(next)
    },
    forget: () => setId(undefined),
  }
}
