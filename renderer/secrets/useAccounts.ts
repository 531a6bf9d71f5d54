/*
 * Keeps the accounts read from the brain in state and reads them again when the peer, the Bot, the
 * wanted number or the revision changes. The credentials.changed event and reload both just raise
 * the revision.
 */
import { useEffect, useState } from 'react'

import type { Credential } from '#contract/credentials/credential.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'

const PAGE = 50

/** The person's accounts on websites, by site: all of them, or those that one Bot may use. */
export function useAccounts(botId?: string) {
  const { peer } = useRpc()
  const [wanted, setWanted] = useState(PAGE)
  const [revision, setRevision] = useState(0)
  const [known, setKnown] = useState<{ items: readonly Credential[]; hasMore: boolean; error: boolean }>()
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('credentials.changed', reload)

  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    // A full answer is taken to mean that more may follow: 50 of 50 sets hasMore, 37 of 50 does
    // not. On failure the last state is spread over the empty defaults, so known items stay and
    // only the error is set.
    readUpTo<Credential>(wanted, (last, limit) => peer.call('credentials.list', { botId, after: last?.id, limit }, { signal })).then(
      (items) => setKnown({ items, hasMore: items.length === wanted, error: false }),
      // What was known stays to be read.
      (failure: unknown) => signal.aborted || isDisconnected(failure) || setKnown((last) => ({ items: [], hasMore: false, ...last, error: true })),
    )
    return () => reading.abort()
  }, [peer, botId, wanted, revision])
  return { items: known?.items, hasMore: known?.hasMore ?? false, error: known?.error ?? false, reload, more: () => setWanted((now) => now + PAGE) }
}
