/*
 * Looks up the memory that an update or a removal refers to, and reads it again when it changes.
 * For other actions the id is null, so nothing is read and loading stays false. The result is
 * stored with its id, which keeps the answer for an earlier proposal from being shown for this
 * one.
 */
import { useEffect, useState } from 'react'

import type { MemoryRevision } from '#contract/memory/memory.ts'
import type { MemoryProposal } from '#contract/memory/proposal.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'

/** The memory that a proposal would change or remove, as it is now: it may be an old one, or an archived one. */
export function useProposalTarget({ action, memoryId, botId, scope = 'bot', ownerId = scope === 'user' ? 'user' : botId }: MemoryProposal) {
  const { peer } = useRpc()
  const id = action === 'update' || action === 'remove' ? memoryId : null
  const [revision, setRevision] = useState(0)
  const [known, setKnown] = useState<{ id: string; target: MemoryRevision | undefined }>()
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('memory.changed', (change) => change.memoryId !== undefined && change.memoryId === id && reload())
  useEffect(() => {
    if (!peer || id === null) return
    const reading = new AbortController()
    const { signal } = reading
    // An empty history or a real failure is stored as known without a target, which ends the
    // loading. An abort or a lost connection changes nothing.
    peer.call('memory.details', { scope, ownerId, id }, { signal }).then(
      ({ history }) => setKnown({ id, target: history[0] }),
      (failure: unknown) => signal.aborted || isDisconnected(failure) || setKnown({ id, target: undefined }),
    )
    return () => reading.abort()
  }, [peer, id, scope, ownerId, revision])
  return {
    /** Whether there has to be one. */
    isNeeded: action === 'update' || action === 'remove',
    target: known?.id === id ? known?.target : undefined,
    loading: id !== null && known?.id !== id,
    retry: () => {
      // Forgotten first, so that loading is true again during the new try.
      setKnown(undefined)
      reload()
    },
  }
}
