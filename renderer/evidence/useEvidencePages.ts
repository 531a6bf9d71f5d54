/*
 * Keeps a paged list of records in step with a peer and a revision. The effect reads from the
 * newest record until about as many are there as before, and `more` appends the page after the
 * cursor. Both work under the one abort signal in `lifetime`, so a new revision, another peer or
 * unmounting silences answers still on their way. The page and the outcome of the last read are
 * kept apart, so a failure leaves the shown items alone.
 */
import { useCallback, useEffect, useRef, useState } from 'react'

import { type BrainPeer, useRpc } from '../base/rpc.ts'

export const MAX_RECORDS = 200
const READ_MS = 20_000

interface Page<Item> {
  readonly items: readonly Item[]
  readonly next: string | null
}

/** Reads the records before one, or the newest. */
export type ReadPage<Item> = (peer: BrainPeer, before: string | undefined, options: { signal: AbortSignal; timeoutMs: number }) => Promise<Page<Item>>

export interface EvidencePages<Item> extends Page<Item> {
  readonly busy: boolean
  readonly error: boolean
  /** The next, older ones. */
  readonly more: () => void
}

/**
 * A list of records, newest first, read anew with each revision. What is shown stays until the answer is there, and as many
 * are read as were shown: nobody loses the place while a Bot works.
 */
export function useEvidencePages<Item extends { readonly id: string }>(read: ReadPage<Item>, revision: number): EvidencePages<Item> {
  const { peer } = useRpc()
  const [page, setPage] = useState<Page<Item>>({ items: [], next: null })
  /** What was read last, and how that went. */
  const [latest, setRead] = useState<{ peer: BrainPeer; revision: number; failed: boolean }>()
  const [isReadingMore, setReadingMore] = useState(false)
  const lifetime = useRef<AbortController>(undefined)
  // A ref, because the effect needs the count without depending on it: as a dependency, each
  // stored page would start another reading.
  const shown = useRef(0)
  useEffect(() => {
    shown.current = page.items.length
  }, [page])

  useEffect(() => {
    if (!peer) return
    const reading = (lifetime.current = new AbortController())
    const { signal } = reading
    // At least 1, so that an empty first page with a cursor is followed further. With 25 shown and
    // full pages of ten, three reads give 30.
    readAtLeast(read, peer, Math.max(1, shown.current), signal).then(
      (found) => {
        if (signal.aborted) return
        setPage(found)
        setRead({ peer, revision, failed: false })
      },
      () => signal.aborted || setRead({ peer, revision, failed: true }),
    ).finally(() => signal.aborted || setReadingMore(false))
    return () => reading.abort()
  }, [peer, read, revision])

  const isCurrent = latest?.peer === peer && latest?.revision === revision
  const { items, next } = page
  const more = useCallback(() => {
    const signal = lifetime.current?.signal
    // Older records are joined to the current list alone: while a new revision is being read,
    // `next` may belong to the old one. After a failed attempt `next` is unchanged, so pressing
    // again asks for the same page.
    if (!peer || !signal || signal.aborted || next === null || isReadingMore || !isCurrent) return
    setReadingMore(true)
    readAfter(read, peer, next, signal).then(
      (older) => {
        if (signal.aborted) return
        setPage(joined({ items, next }, older))
        setRead({ peer, revision, failed: false })
      },
      () => signal.aborted || setRead({ peer, revision, failed: true }),
    ).finally(() => signal.aborted || setReadingMore(false))
  }, [peer, read, revision, items, next, isReadingMore, isCurrent])
  // Without a peer this is an error and not busy, since nothing is being read.
  return { items, next, busy: peer !== undefined && (!isCurrent || isReadingMore), error: !peer || (isCurrent && !isReadingMore && latest?.failed === true), more }
}

async function readAtLeast<Item extends { readonly id: string }>(read: ReadPage<Item>, peer: BrainPeer, count: number, signal: AbortSignal): Promise<Page<Item>> {
  let all = await read(peer, undefined, { signal, timeoutMs: READ_MS })
  while (all.items.length < Math.min(count, MAX_RECORDS) && all.next !== null) all = joined(all, await readAfter(read, peer, all.next, signal))
  return all
}

async function readAfter<Item>(read: ReadPage<Item>, peer: BrainPeer, before: string, signal: AbortSignal): Promise<Page<Item>> {
  const page = await read(peer, before, { signal, timeoutMs: READ_MS })
  // A page that names its own cursor as the next would keep the loop in `readAtLeast` asking for
  // it again.
  if (page.next === before) throw new Error('The list leads to itself')
  return page
}

function joined<Item extends { readonly id: string }>({ items }: Page<Item>, older: Page<Item>): Page<Item> {
  // Pages can overlap when the list has shifted between reads: `a, b` followed by `b, c` gives `a,
  // b, c`. The copy already there wins.
  const known = new Set(items.map(({ id }) => id))
  return { items: [...items, ...older.items.filter(({ id }) => !known.has(id))].slice(0, MAX_RECORDS), next: older.next }
}
