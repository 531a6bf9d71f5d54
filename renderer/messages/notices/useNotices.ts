/*
 * Gathers a conversation's notices from an RPC listing and from live events into one map by id,
 * then publishes a sorted, capped copy as state. A second hook works out where they stand among
 * the messages and keeps that until its inputs change.
 */
import { useEffect, useMemo, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import { useRpc } from '../../base/rpc.ts'
import { compareText } from '../../common/compareText.ts'
import { NO_NOTICES, type PlacedNotices, placeNotices } from './placedNotices.ts'

/**
 * Bounds both the listing and what is published: with 203 notices known, the three oldest are left
 * out.
 */
const MAX_NOTICES = 200

/** A conversation's latest notices, oldest first. */
export function useChatNotices(conversationId: string | undefined): readonly ChatNotice[] {
  const { peer } = useRpc()
  const [read, setRead] = useState<{ conversationId: string; notices: readonly ChatNotice[] }>()
  useEffect(() => {
    if (!peer || !conversationId) return
    const reading = new AbortController()
    const known = new Map<string, ChatNotice>()
    const publish = (): void => {
      if (reading.signal.aborted) return
      // Equal times are settled by id, so the order doesn't depend on which source came first.
      const notices = [...known.values()].sort((one, other) => compareText(one.createdAt, other.createdAt) || compareText(one.id, other.id))
      setRead({ conversationId, notices: notices.slice(-MAX_NOTICES) })
    }
    // Subscribing comes before the listing is asked for, so that a notice arriving in between
    // isn't lost. A later event with a known id replaces the earlier notice.
    const unsubscribe = peer.on('chat.notice', (notice) => {
      if (notice.conversationId !== conversationId) return
      known.set(notice.id, notice)
      publish()
    })
    const readAll = async (): Promise<void> => {
      const listed = await peer.call('chat.notices', { conversationId, limit: MAX_NOTICES }, { signal: reading.signal })
      // What came as an event meanwhile is newer.
      for (const notice of listed) if (!known.has(notice.id)) known.set(notice.id, notice)
      if (known.size > 0) publish()
    }
    // A failed listing is passed over, and notices that come as events are still published.
    readAll().catch(() => {})
    return () => {
      reading.abort()
      unsubscribe()
    }
  }, [peer, conversationId])
  // After a switch the state holds the former conversation until the next publish, and the id
  // check hides it. The shared empty array keeps its identity between renders.
  return read && read.conversationId === conversationId ? read.notices : NO_NOTICES.all
}

/** Where a conversation's notices stand among its messages. */
export const usePlacedNotices = (notices: readonly ChatNotice[], messages: readonly Message[], complete: boolean): PlacedNotices =>
  useMemo(() => (notices.length > 0 ? placeNotices(messages, notices, complete) : NO_NOTICES), [messages, notices, complete])
