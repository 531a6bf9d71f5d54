/*
 * Reads a Bot's home path and its registered folder paths over RPC, home first, and reads again
 * whenever the peer, the Bot or the revision changes. A failed read leaves the last list standing.
 */
import { useEffect, useState } from 'react'

import { useRpc, useRpcEvent } from '../base/rpc.ts'

/** The paths of the folders that a Bot works in; nothing until they are known. */
export function useBotFolders(botId: string): readonly string[] | undefined {
  const { peer } = useRpc()
  const [folders, setFolders] = useState<readonly string[]>()
  const [revision, setRevision] = useState(0)
  useRpcEvent('bots.changed', (changed) => {
    if (changed.botId === botId) setRevision((now) => now + 1)
  })
  useEffect(() => {
    const reading = new AbortController()
    peer?.call('workplaces.list', { botId }, { signal: reading.signal }).then(
      ({ home, folders: registered }) => !reading.signal.aborted && setFolders([home, ...registered.map(({ path }) => path)]),
      () => {},
    )
    // Without the abort, a late answer for an earlier Bot could replace the newer list.
    return () => reading.abort()
  }, [peer, botId, revision])
  return folders
}
