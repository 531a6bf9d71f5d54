/*
 * Reads summaries, installations and connectors as one value and keeps it up to date for a
 * component. Events, connector operations and a poll share one throttled function that raises a
 * counter, and that counter is what useConnectorRead is given to read again.
 */
import { useCallback, useEffect, useRef, useState } from 'react'

import { type BrainPeer, useRpcEvent } from '../base/rpc.ts'
import { type ConnectorOperations, useConnectorOperations } from './basics/useConnectorOperations.ts'
import { useConnectorRead } from './basics/useConnectorRead.ts'

const QUIET_MS = 150
const POLL_MS = 5000
const PAGE = 100
/**
 * Together with PAGE this bounds each list to 1000 entries, and it ends the loop even if a cursor
 * never becomes null.
 */
const MOST_PAGES = 10

type Read = ReturnType<typeof useConnectorRead<Awaited<ReturnType<typeof readAll>>>>

export interface Connections extends Read {
  /** Grows with every reading of the lists. */
  snapshot: number
  operations: ConnectorOperations
  /** Reads the lists again, once for many changes in a row. */
  changed: () => void
}

/** Everything that is installed, as it is at this moment. */
export function useConnections(): Connections {
  const [snapshot, setSnapshot] = useState(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const changed = useCallback(() => {
    // The first call sets the timer and calls in the next 150 ms find it set, so ten events in a
    // burst cause one reading. Later events do not prolong the wait, so a steady stream cannot
    // hold a reading back.
    timer.current ??= setTimeout(() => {
      timer.current = undefined
      setSnapshot((count) => count + 1)
    }, QUIET_MS)
  }, [])
  // The ref must be emptied as well as the timer cleared: if React runs the effects again on the
  // same component, as Strict Mode does, a stale timer id would block every later reading.
  useEffect(
    () => () => {
      clearTimeout(timer.current)
      timer.current = undefined
    },
    [],
  )
  useRpcEvent('plugins.changed', changed)
  useRpcEvent('connectors.changed', changed)
  useRpcEvent('connectors.toolsChanged', changed)
  useRpcEvent('groups.changed', changed)
  const operations = useConnectorOperations(changed)
  const read = useConnectorRead(readAll, snapshot)

  const isMoving =
    read.value?.connectors.some(({ status }) => status === 'starting' || status === 'stopping') || read.value?.installations.some(({ status }) => status === 'removing')
  // Polling lasts until a reading shows nothing starting, stopping or being removed.
  useEffect(() => {
    if (!isMoving) return undefined
    const polling = setInterval(changed, POLL_MS)
    return () => clearInterval(polling)
  }, [isMoving, changed])
  return { ...read, snapshot, operations, changed }
}

async function readAll(peer: BrainPeer, signal: AbortSignal) {
  // If one list fails, the whole reading fails, so lists are never returned incomplete beside each
  // other.
  const [summaries, installations, connectors] = await Promise.all([
    allPages((before) => peer.call('plugins.available', { limit: PAGE, ...(before && { before }) }, { signal }).then(({ items, nextBefore }) => ({ items, next: nextBefore }))),
    allPages((cursor) => peer.call('plugins.list', { limit: PAGE, ...(cursor && { cursor }) }, { signal }).then(({ items, nextCursor }) => ({ items, next: nextCursor }))),
    allPages((cursor) => peer.call('connectors.list', { limit: PAGE, ...(cursor && { cursor }) }, { signal }).then(({ items, nextCursor }) => ({ items, next: nextCursor }))),
  ])
  return { summaries, installations, connectors }
}

async function allPages<Item>(read: (cursor: string | undefined) => Promise<{ items: readonly Item[]; next: string | null }>): Promise<Item[]> {
  const all: Item[] = []
  let cursor: string | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const { items, next } = await read(cursor)
    all.push(...items)
    if (next === null) break
    cursor = next
  }
  return all
}
