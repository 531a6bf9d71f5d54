/*
 * Reads the topics of one owner for a switch and a search, and reads them again when an event says
 * they changed. Owner, switch and query form a scope; what was read is kept with its scope and
 * doesn't count for another one. An effect reads from the start up to the wanted number, and a
 * change of scope, number or revision ends that reading and begins the next.
 */
import { useCallback, useEffect, useState } from 'react'

import type { Topic } from '#contract/topics/methods.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'
import { readUpTo } from '../../base/stores/readUpTo.ts'
import { keepRecords } from '../../base/stores/unchanged.ts'
import type { TopicOwner } from '../../common/topicOwner.ts'

const PAGE = 100
/**
 * The timer below waits half of this, 125 ms, once there is a query or a reload; the first reading
 * without a query starts with no such wait.
 */
const QUIET_MS = 250

export interface TopicListScope {
  owner: TopicOwner
  archived: boolean
  /** What the titles must hold. */
  query: string
}

export interface TopicList {
  topics: readonly Topic[]
  loading: boolean
  error: boolean
  hasMore: boolean
  more: () => void
  reload: () => void
}

interface Known {
  scope: string
  topics: readonly Topic[]
  wanted: number
  /**
   * True after a reading has ended, well or not, and still true while the same scope is read
   * again, so the rows don't give way to a loading note.
   */
  settled: boolean
  error: boolean
}

/** The topics of a Bot or a group as they change. Rows that were read stay when others change. */
export function useTopicList({ owner, archived, query }: TopicListScope): TopicList {
  const { peer } = useRpc()
  const scope = JSON.stringify([owner.key, archived, query])
  const fresh: Known = { scope, topics: [], wanted: PAGE, settled: false, error: false }
  const [latest, setLatest] = useState(fresh)
  // Decided while rendering, so topics of the last scope don't show for a moment under a new
  // query.
  const known = latest.scope === scope ? latest : fresh
  const { wanted } = known
  const [revision, setRevision] = useState(0)
  const reload = useCallback(() => setRevision((now) => now + 1), [])

  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    const readPage = (last: Topic | undefined, limit: number): Promise<Topic[]> =>
      owner.list(peer, { archived, ...(query && { query }), before: last?.id, limit }, { signal })
    const settle = (change: Partial<Known>): void => {
      // An answer can still arrive after its reading was given up, and would overwrite a newer
      // one.
      if (signal.aborted) return
      setLatest((last) => {
        const before = last.scope === scope ? last : { scope, topics: [], wanted }
        // A failed reading brings no topics in `change`, so those that were there stay, with the
        // error beside them.
        return { ...before, settled: true, error: false, ...change, ...(change.topics && { topics: keepRecords(before.topics, change.topics, idOf) }) }
      })
    }
    // Only what is typed or changes in a row is waited for.
    const timer = setTimeout(() => readUpTo(wanted, readPage).then((topics) => settle({ topics }), () => settle({ error: true })), revision || query ? QUIET_MS / 2 : 0)
    return () => {
      clearTimeout(timer)
      reading.abort()
    }
  }, [peer, scope, owner, archived, query, wanted, revision])

  const follow = ({ conversationKey }: { conversationKey?: string | undefined }): void => {
    // An event without a key may concern this owner as well.
    if (conversationKey === undefined || conversationKey === owner.key) reload()
  }
  useRpcEvent('sidebar.topicsChanged', follow)
  useRpcEvent('sidebar.changed', follow)

  // 100 topics of 100 wanted may have more behind them; 60 don't. Once 200 are wanted, the 100 at
  // hand no longer match, so `more` does nothing until that reading has ended. If exactly 100
  // exist, one larger reading finds that out.
  const hasMore = known.topics.length === wanted
  return {
    topics: known.topics,
    loading: !known.settled,
    error: known.error,
    hasMore,
    // Twice as many each time, since those that are there are read again.
    more: () => hasMore && known.settled && setLatest({ ...known, wanted: wanted * 2 }),
    reload,
  }
}

const idOf = ({ id }: Topic): string => id
