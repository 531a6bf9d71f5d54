/*
 * Decides whether to offer summing up the open conversation, and for which reason. The session's
 * store tells whether the last answer failed for its length, the peer tells whether the
 * conversation is long, and the returned request lets the person ask for it. Dismissing clears all
 * of these together, and tells the peer only when a long conversation was left as it is.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import { attachmentContinuationOf } from '#contract/chat/usage.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'

import { useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { modelKey } from '../../common/modelKey.ts'
import type { Chat } from '../session/useChat.ts'

export interface CompactionOffer {
  botId: string
  conversationId: string
  /** The conversation is long, a reply failed for that reason, or the person wants it shorter. */
  reason: 'long' | 'failed' | 'wanted'
  /** What became shorter may be told of again once it is long. */
  dismiss: (isShorter: boolean) => void
}

/**
 * The type admits null so that a message's error code can be looked up directly; null is not in
 * the set, so a reply without an error does not match.
 */
const TOO_LONG: ReadonlySet<AgentErrorCode | null> = new Set(['compaction_failed', 'compaction_timeout', 'context_overflow'])

/** Whether a conversation should be summed up; `request` is there where it can be. */
export function useCompaction(
  { id: botId, category, kind }: Bot,
  { source }: Chat,
  model: ModelPreference | undefined,
): { offer?: CompactionOffer | undefined; request?: (() => void) | undefined } {
  const { peer } = useRpc()
  const { conversationId, isIdle, failedId, hasReply } = useStore(source, ({ conversationId: id, messages, runId, historyReady }) => {
    // Only the last answer counts: a reply that overflowed and was followed by a good one no
    // longer gives a failed id.
    const last = messages.findLast(isAnswer)
    return {
      conversationId: id,
      isIdle: historyReady && runId === undefined,
      hasReply: last !== undefined,
      failedId: last && TOO_LONG.has(last.errorCode) ? last.id : undefined,
    }
  })
  const [isLong, setLong] = useState(false)
  const [isWanted, setWanted] = useState(false)
  // An id and not a flag, so that the dismissed failure stays away while a later one, with another
  // message id, is shown again.
  const [dismissedId, setDismissedId] = useState<string>()
  const canOrganize = conversationId !== undefined && hasReply && category !== 'image' && kind !== 'agent'
  // The effect does not read it, only depends on it, so that the hint is asked for again when the
  // key changes.
  const key = model && modelKey(model)
  const show = useEffectEvent(setLong)
  useEffect(() => {
    // Asks again each time the conversation comes to rest, for instance after a reply has ended. A
    // run that starts meanwhile aborts the question through the cleanup.
    if (!peer || !canOrganize || !isIdle) return
    const reading = new AbortController()
    const { signal } = reading
    peer.call('chat.contextHint', { botId, conversationId }, { signal }).then((hint) => !signal.aborted && show(hint.show), () => {})
    return () => reading.abort()
  }, [peer, botId, conversationId, canOrganize, isIdle, key])

  if (!canOrganize) return {}
  const hasFailed = failedId !== undefined && failedId !== dismissedId
  // A failure outranks the person's wish, and the wish outranks mere length.
  const reason = hasFailed ? 'failed' : isWanted ? 'wanted' : isLong ? 'long' : undefined
  const dismiss = (isShorter: boolean): void => {
    setWanted(false)
    setDismissedId(failedId)
    setLong(false)
    // This is still the value from the render, untouched by the setLong above. With isLong true,
    // dismiss(false) tells the peer that the hint was read, while dismiss(true) sends nothing.
    if (!isLong || isShorter) return
    const read = { botId, conversationId, dismiss: true as const, ...(model && { modelProvider: model.provider, modelId: model.id }) }
    peer?.call('chat.contextHint', read).catch(() => {})
  }
  return { offer: reason && { botId, conversationId, reason, dismiss }, request: () => setWanted(true) }
}

/**
 * An assistant message for which attachmentContinuationOf returns something does not count as an
 * answer.
 */
const isAnswer = (message: Message): boolean => message.role === 'assistant' && attachmentContinuationOf(message) === undefined
