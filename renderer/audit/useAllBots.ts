import { useEffect, useMemo, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useRpc } from '../base/rpc.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'
import { useWorkspace } from '../base/workspace.ts'

const MAX_BOTS = 2_000

/** All Bots by id, those among them that were archived; the log tells of them, too. */
export function useAllBots(): ReadonlyMap<string, Bot> {
  const { peer } = useRpc()
  const known = useWorkspace(({ bots }) => bots)
  const [archived, setArchived] = useState<readonly Bot[]>([])
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    // Without them the log still names all others.
    if (peer) {
      readUpTo<Bot>(MAX_BOTS, (last, limit) => peer.call('bots.list', { includeArchived: true, limit, ...(last && { before: last.id }) }, { signal })).then(
        (bots) => signal.aborted || setArchived(bots),
        () => {},
      )
    }
    return () => reading.abort()
  }, [peer])
  return useMemo(() => new Map([...archived, ...known].map((bot) => [bot.id, bot])), [archived, known])
}
