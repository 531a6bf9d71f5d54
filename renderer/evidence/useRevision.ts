/*
 * Turns the peer's events about one scope into a counter that other hooks take as their reason to
 * read again. The handlers sort out foreign events and restart one shared timer, and the timer
 * raises the number.
 */
import { useEffect, useState } from 'react'

import { useRpc } from '../base/rpc.ts'
import type { EvidenceScope } from './EvidencePanel.tsx'

const SETTLE_MS = 250

/** A number that rises once after each burst of news about the scope. */
export function useRevision({ botId, conversationId }: EvidenceScope): { revision: number; raise: () => void } {
  const { peer } = useRpc()
  const [revision, setRevision] = useState(0)
  useEffect(() => {
    if (!peer) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const hear = (): void => {
      clearTimeout(timer)
      // News at 0, 100 and 200 ms gives one rise, at 450 ms.
      timer = setTimeout(() => setRevision((current) => current + 1), SETTLE_MS)
    }
    const hearOfScope = (event: { botId?: string | undefined; conversationId?: string | undefined }): void => {
      // An event that names no conversation counts for all of the Bot's conversations.
      if (event.botId === botId && (event.conversationId === undefined || event.conversationId === conversationId)) hear()
    }
    // A missing key or topic is taken as this scope's own, so an event without either counts as
    // news here.
    const hearOfFiles = ({ conversationKey = `dm:${botId}`, topicId = conversationId }: { conversationKey?: string | undefined; topicId?: string | undefined }): void => {
      // In a group the topic alone tells.
      if (topicId === conversationId && (conversationKey === `dm:${botId}` || !conversationKey.startsWith('dm:'))) hear()
    }
    const subscriptions = [
      peer.on('review.execution.changed', hearOfScope), peer.on('delivery.evidence.changed', hearOfScope), peer.on('chat.done', hearOfScope),
      peer.on('changes.changed', hearOfFiles),
    ]
    return () => {
      // Otherwise a timer from the former scope could still raise the number.
      clearTimeout(timer)
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [peer, botId, conversationId])
  return { revision, raise: () => setRevision(revision + 1) }
}
