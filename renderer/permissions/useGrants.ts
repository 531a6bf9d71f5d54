/*
 * Holds the first so many grants, 50 to begin with, and reads them all anew whenever an event, a
 * wider wish or a revocation asks for it. A counter drives this: raising it reruns the effect,
 * whose cleanup aborts the read before it.
 */
import { useEffect, useState } from 'react'

import type { GrantListItem } from '#contract/approvals/methods.ts'

import { isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'
import { useAction } from '../common/useAction.ts'

const PAGE = 50

/** What the person allowed for good, the latest first: for one Bot or for all. */
export function useGrants(botId?: string) {
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [wanted, setWanted] = useState(PAGE)
  const [revision, setRevision] = useState(0)
  const [known, setKnown] = useState<{ items: readonly GrantListItem[]; hasMore: boolean; error: boolean }>()
  const reload = (): void => setRevision((now) => now + 1)
  // An approval for one time leaves this list as it was.
  useRpcEvent('approval.resolved', ({ remembered }) => remembered && reload())
  useRpcEvent('permissions.changed', reload)
  useRpcEvent('bots.changed', reload)

  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    const read = async (): Promise<void> => {
      const items = await readUpTo<GrantListItem>(wanted, (last, limit) => peer.call('grants.list', { before: last?.id, botId, limit }, { signal }))
      // A full answer is taken to mean that there may be more: of 50 wanted, 50 items set this and
      // 49 don't.
      setKnown({ items, hasMore: items.length === wanted, error: false })
    }
    read().catch((failure: unknown) => {
      // An aborted read has given way to a newer one or to unmounting, and after a lost connection
      // a new peer reruns the effect, so neither is an error.
      if (signal.aborted || isDisconnected(failure)) return
      // What was known stays to be read.
      setKnown((last) => ({ items: [], hasMore: false, ...last, error: true }))
    })
    return () => reading.abort()
  }, [peer, botId, wanted, revision])

  return {
    ...known,
    busy,
    error: known?.error === true || error !== undefined,
    reload,
    // Widens the whole span, say from 50 to 100, and the effect reads it from the start.
    more: () => setWanted((now) => now + PAGE),
    /** True when it is no longer allowed. */
    revoke: async (id: string): Promise<boolean> => {
      const revoked = await run(() => requirePeer(peer).call('grants.revoke', { id }))
      if (!revoked) return false
      // Takes the row out at once, and the reload then brings what is stored.
      setKnown((last) => last && { ...last, items: last.items.filter((grant) => grant.id !== id) })
      reload()
      return true
    },
  }
}
