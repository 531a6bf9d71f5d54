/*
 * Makes one store for each peer and botId, starts it after mounting and ends it on unmount or
 * change. Without a peer there is no store.
 */
import { createContext, useEffect, useMemo } from 'react'

import { useRpc } from '../../base/rpc.ts'
import { MemoryNotices } from './memoryNotices.ts'

/** Those of the Bot whose conversation is shown. */
export const MemoryNoticesContext = createContext<MemoryNotices | undefined>(undefined)

export function useMemoryNotices(botId: string): MemoryNotices | undefined {
  const { peer } = useRpc()
  const notices = useMemo(() => peer && new MemoryNotices(peer, botId), [peer, botId])
  useEffect(() => notices?.start(), [notices])
  return notices
}
