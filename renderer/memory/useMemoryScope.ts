/*
 * Reads one page of an owner's memories along with proposals and undo entries, and carries out the
 * person's changes. The place, made of the state and three cursors, says what is wanted; a reading
 * adds the revision to it, so that the same place can be read again. Operations end with a reload,
 * and so does news of a change for this owner. A page is given out only while its place is the
 * current one.
 */
import { useEffect, useState } from 'react'

import type { MemoryOwner } from '#contract/memory/memory.ts'
import type { MemoryChange, MemoryPage, MemoryState } from '#contract/memory/methods.ts'

import { type BrainPeer, isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { memoryErrorKey } from './memoryErrorKey.ts'
import { usePageCursor } from './usePageCursor.ts'

const TOAST_MS = 6000

/** The memories of one owner, a page at a time, and how the person changes them. */
export function useMemoryScope({ scope, ownerId }: MemoryOwner) {
  const { peer } = useRpc()
  const [state, setState] = useState<MemoryState>('active')
  const [items, proposals, undo] = [usePageCursor(), usePageCursor(), usePageCursor()]
  const [revision, setRevision] = useState(0)
  const [known, setKnown] = useState<{ data: MemoryPage; place: string }>()
  /** The reading that has ended last. */
  const [settled, setSettled] = useState<string>()
  const [failed, setFailed] = useState(false)
  const [toast, setToast] = useState<string>()
  const { busy, error, run } = useAction()
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('memory.changed', (change) => change.scope === scope && change.ownerId === ownerId && reload())

  // Missing cursors join as empty text: the first page of active memories is "active,,,".
  const place = [state, items.before, proposals.before, undo.before].join()
  // A reload turns "active,,,#0" into "active,,,#1". The place is the same, so the old page stays
  // visible while loading is true.
  const reading = `${place}#${revision}`
  useEffect(() => {
    if (!peer) return
    const end = new AbortController()
    const { signal } = end
    peer.call('memory.browse', { scope, ownerId, state, before: items.before, proposalsBefore: proposals.before, undoBefore: undo.before }, { signal }).then(
      (data) => {
        setKnown({ data, place })
        setFailed(false)
        setSettled(reading)
      },
      (failure: unknown) => {
        // Neither case counts as settled, so it goes on loading instead of showing an error.
        if (signal.aborted || isDisconnected(failure)) return
        setFailed(true)
        setSettled(reading)
      },
    )
    return () => end.abort()
  }, [peer, scope, ownerId, state, items.before, proposals.before, undo.before, place, reading])

  useEffect(() => {
    if (toast === undefined) return
    // Another toast clears this timer and gets its full time.
    const timer = setTimeout(() => setToast(undefined), TOAST_MS)
    return () => clearTimeout(timer)
  }, [toast])

  /** Whether it went well. The page is read anew in any case: what is there may be another than was thought. */
  const operation = async (work: (peer: BrainPeer, signal: AbortSignal) => Promise<unknown>): Promise<boolean> => {
    const done = await run(async (signal) => {
      await work(requirePeer(peer), signal)
      // Marks success whatever the work itself returned; without it the operation answers false.
      return true
    }, memoryErrorKey)
    reload()
    return done ?? false
  }
  const change = (wanted: MemoryChange): Promise<boolean> =>
    operation(async (brain, signal) => {
      const { undoProposalId } = await brain.call('memory.manage', { scope, ownerId, confirmed: true, change: wanted }, { signal })
      if (undoProposalId) setToast(undoProposalId)
      // Stands after the line above, so an undo or a clear ends with no toast even if the answer
      // carried an id.
      if (wanted.action === 'undo' || wanted.action === 'clear') setToast(undefined)
      // The entries the cursors pointed to may be gone, so all three lists start over.
      if (wanted.action === 'clear') for (const cursor of [items, proposals, undo]) cursor.reset()
    })
  return {
    data: known?.place === place ? known.data : undefined,
    state,
    show: (next: MemoryState) => {
      setState(next)
      // The cursor points into the list of the former state; proposals and undo keep their pages.
      items.reset()
    },
    cursors: { items, proposals, undo },
    loading: settled !== reading,
    failed,
    error,
    busy,
    disabled: busy || !peer,
    toast,
    operation,
    change,
    reload,
  }
}
export type MemoryScopeState = ReturnType<typeof useMemoryScope>
