import { useCallback, useState } from 'react'

import type { BrainPeer } from '../../base/rpc.ts'
import { type ConnectorRead, useConnectorRead } from './useConnectorRead.ts'

export interface ConnectorPage<Value> extends ConnectorRead<Value> {
  /** There when such a page exists. */
  previous: (() => void) | undefined
  next: (() => void) | undefined
}

type Cursor = string | undefined

/** Reads a list page by page. A new snapshot reads it from the beginning, or with `keepPlace` the same page again. */
export function useConnectorPage<Value extends { readonly nextCursor: string | null }>(
  load: (peer: BrainPeer, signal: AbortSignal, cursor: Cursor) => Promise<Value>,
  { snapshot = 0, keepPlace = false }: { snapshot?: number; keepPlace?: boolean } = {},
): ConnectorPage<Value> {
  const [way, setWay] = useState<{ snapshot: number; cursors: readonly Cursor[] }>({ snapshot, cursors: [undefined] })
  const cursors = keepPlace || way.snapshot === snapshot ? way.cursors : [undefined]
  const cursor = cursors.at(-1)
  const read = useConnectorRead(useCallback((peer: BrainPeer, signal: AbortSignal) => load(peer, signal, cursor), [load, cursor]), snapshot)
  const nextCursor = read.value?.nextCursor
  return {
    ...read,
    previous: cursors.length > 1 ? () => setWay({ snapshot, cursors: cursors.slice(0, -1) }) : undefined,
    next: nextCursor ? () => setWay({ snapshot, cursors: [...cursors, nextCursor] }) : undefined,
  }
}
