/*
 * Reads the folders of one topic and reads them again whenever an event may have changed them.
 * Events and callers only raise `revision`; the effect does the reading and aborts the one before.
 */
import { useCallback, useEffect, useState } from 'react'

import type { TopicWorkplaceView } from '#contract/topics/workplaceMethods.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../../base/rpc.ts'

export interface TopicFolders {
  /** Nothing until they are known. */
  data?: TopicWorkplaceView | undefined
  failed: boolean
  refresh: () => void
}

/** The folders that a topic works in. */
export function useTopicFolders(botId: string, topicId: string | undefined): TopicFolders {
  const { peer } = useRpc()
  const [data, setData] = useState<TopicWorkplaceView>()
  // Set when a reading fails for a reason other than an abort or a lost connection, and cleared by
  // the next one that succeeds.
  const [failed, setFailed] = useState(false)
  const [revision, setRevision] = useState(0)
  const refresh = useCallback(() => setRevision((now) => now + 1), [])
  // Data of the topic shown before is held until the new answer comes, so it is hidden by its id.
  const current = data?.topicId === topicId ? data : undefined

  useEffect(() => {
    if (topicId === undefined || !peer) return
    const reading = new AbortController()
    const { signal } = reading
    peer.call('topics.workplace.get', { botId, topicId }, { signal }).then(
      (read) => {
        setData(read)
        setFailed(false)
      },
      (error) => !signal.aborted && !isDisconnected(error) && setFailed(true),
    )
    return () => reading.abort()
  }, [peer, botId, topicId, revision])

  useRpcEvent('changes.changed', ({ reason, topicId: changed }) => reason === 'folder' && changed === topicId && refresh())
  useRpcEvent('bots.changed', (event) => event.botId === botId && refresh())
  // Nothing in this event is compared, so each one leads to a new reading.
  useRpcEvent('permissions.changed', refresh)
  // The picker is free again once the Bot has finished.
  useRpcEvent('sidebar.changed', ({ conversationKey }) => current?.busy && (conversationKey ?? `dm:${botId}`) === `dm:${botId}` && refresh())
  return { data: current, failed, refresh }
}
