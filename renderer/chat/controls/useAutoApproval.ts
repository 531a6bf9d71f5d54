/*
 * Reads the auto-approval state of one conversation, keeps it up to date through events, and
 * changes it on request. Every new reading is started by raising `revision`, while a change event
 * or the answer to `set` updates `held` directly.
 */
import { useCallback, useEffect, useState } from 'react'

import type { ConversationYolo } from '#contract/conversations/yolo.ts'

import { requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'

export interface AutoApproval {
  /** Nothing until it is known. */
  state?: ConversationYolo | undefined
  /** `acknowledged`: commands may run without isolation on this computer, in this and any other conversation. */
  set: (enabled: boolean, signal: AbortSignal, acknowledged?: boolean) => Promise<ConversationYolo>
}

/** Whether a conversation's Bots go ahead without asking. */
export function useAutoApproval(conversationId: string | undefined): AutoApproval {
  const { peer } = useRpc()
  const [held, hold] = useState<ConversationYolo>()
  const [revision, setRevision] = useState(0)
  // After a switch `held` still has the former conversation's answer; comparing ids hides it until
  // the new one arrives.
  const state = held?.conversationId === conversationId ? held : undefined

  useEffect(() => {
    if (conversationId === undefined) return
    const reading = new AbortController()
    peer?.call('conversations.yolo.get', { conversationId }, { signal: reading.signal }).then(hold, () => {})
    return () => reading.abort()
  }, [peer, conversationId, revision])

  // The raised revision reruns the effect, whose cleanup aborts a reading still under way.
  const readAgain = (): void => setRevision((now) => now + 1)
  useRpcEvent('conversations.yolo.changed', (change) => {
    if (change.conversationId !== conversationId) return
    // The change is laid over the known state; with none known there is nothing to complete it, so
    // all is read.
    if (state) hold({ ...state, ...change })
    else readAgain()
  })

  // Where commands run decides how far it reaches.
  useRpcEvent('changes.changed', ({ reason, topicId }) => reason === 'folder' && topicId === conversationId && readAgain())
  useRpcEvent('devices.changed', readAgain)

  const set = useCallback<AutoApproval['set']>(
    async (enabled, signal, acknowledged = false) => {
      const target = { conversationId: conversationId ?? '' }
      // Once acknowledged, `enabled` is not looked at: the first call is made without it.
      const next = acknowledged
        ? await requirePeer(peer).call('conversations.yolo.enableOnWindows', { ...target, acknowledged: true }, { signal })
        : await requirePeer(peer).call('conversations.yolo.set', { ...target, enabled }, { signal })
      hold(next)
      return next
    },
    [peer, conversationId],
  )
  return { state, set }
}
