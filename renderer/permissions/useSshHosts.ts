/*
 * Reads the list as soon as there is a peer, and again on request or when the window comes back
 * into use. Reads are numbered, and loading means that the current number has no answer yet, which
 * spares a flag to set and clear. A failed read drops the list known before.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'

import type { SshHostList } from '#contract/permissions/sshHostList.ts'

import { useRpc } from '../base/rpc.ts'

/**
 * Coming back can fire both focus and visibilitychange; this least time between two starts makes
 * one read of them.
 */
const PAUSE_MS = 2_000

/** The hosts of the person's SSH configuration; read again when they come back, perhaps from changing it. */
export function useSshHosts() {
  const { peer } = useRpc()
  const [{ list, failed }, setKnown] = useState<{ list?: SshHostList; failed: boolean }>({ failed: false })
  const [reads, setReads] = useState(0)
  // No read has the number -1, so loading holds from the first render with a peer.
  const [answered, setAnswered] = useState(-1)
  const startedAt = useRef(0)
  const loading = peer !== undefined && answered !== reads
  const load = useCallback(() => setReads((now) => now + 1), [])

  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    startedAt.current = performance.now()
    const take = (known: { list?: SshHostList; failed: boolean }): void => {
      // An abort can end in the failure branch too, and must not be recorded as one.
      if (signal.aborted) return
      setKnown(known)
      setAnswered(reads)
    }
    peer.call('permissions.sshHosts.list', undefined, { signal, timeoutMs: 30_000 }).then(
      (next) => take({ list: next, failed: false }),
      () => take({ failed: true }),
    )
    return () => reading.abort()
  }, [peer, reads])

  // Sees the latest loading although the listeners are registered only once.
  const comeBack = useEffectEvent(() => {
    if (document.visibilityState === 'visible' && !loading && performance.now() - startedAt.current >= PAUSE_MS) load()
  })
  useEffect(() => {
    const listener = (): void => comeBack()
    window.addEventListener('focus', listener)
    document.addEventListener('visibilitychange', listener)
    return () => {
      window.removeEventListener('focus', listener)
      document.removeEventListener('visibilitychange', listener)
    }
  }, [])
  return { list, failed, loading, load }
}
