/*
 * Reads the whole list of secrets into state, again for each new peer, each secrets.changed event
 * and each reload. Items are undefined until a first read has ended, which callers can tell from
 * an empty list.
 */
import { useEffect, useState } from 'react'

import type { UserSecretMeta } from '#contract/secrets/secret.ts'

import { type BrainPeer, isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'

/** All of the person's secrets by name, without what they are. */
export function useSecrets() {
  const { peer } = useRpc()
  const [known, setKnown] = useState<{ items: readonly UserSecretMeta[]; error: boolean }>()
  const [revision, setRevision] = useState(0)
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('secrets.changed', reload)

  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    readAll(peer, signal).then(
      (items) => setKnown({ items, error: false }),
      // What was known stays to be read.
      (failure: unknown) => signal.aborted || isDisconnected(failure) || setKnown((last) => ({ items: [], ...last, error: true })),
    )
    // Ends a read that a newer one replaces; its failure is then ignored.
    return () => reading.abort()
  }, [peer, revision])
  return { items: known?.items, error: known?.error ?? false, reload }
}

async function readAll(peer: BrainPeer, signal: AbortSignal): Promise<UserSecretMeta[]> {
  const all: UserSecretMeta[] = []
  // An undefined cursor stands for both the start and the end, so isFirst lets the first request
  // through. At 100 a page, 250 secrets take three requests.
  for (let cursor: string | undefined, isFirst = true; isFirst || cursor !== undefined; isFirst = false) {
    const { items, nextCursor } = await peer.call('secrets.list', { cursor, limit: 100 }, { signal })
    all.push(...items)
    cursor = nextCursor
  }
  return all
}
