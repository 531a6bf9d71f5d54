import { useEffect, useState } from 'react'

import { isDisconnected, useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { useComposerDrafts } from '../common/composerDrafts.ts'
import type { Chat } from './session/useChat.ts'

const LIMIT_MS = 10_000

/**
 * Puts the message that a conversation is to go on with into the field, where it began anew from one. Gives what reads the
 * message again if that failed.
 */
export function useRetryDraft(botId: string, { source }: Chat, draftKey: string): (() => void) | undefined {
  const { peer } = useRpc()
  const drafts = useComposerDrafts()
  const [failed, setFailed] = useState(false)
  // Nothing was sent there yet: all that it has are copies, which belong to no run.
  const conversationId = useStore(source, (chat) =>
    chat.historyReady && !chat.pending && chat.messages.every(({ runId }) => runId === null) ? chat.conversationId : undefined,
  )
  useEffect(() => {
    if (!peer || failed || conversationId === undefined || drafts.isBegun(draftKey)) return
    const reading = new AbortController()
    const { signal } = reading
    peer.call('chat.retryDraft', { botId, conversationId }, { signal, timeoutMs: LIMIT_MS }).then(
      (draft) => !signal.aborted && drafts.begin(draftKey, draft ? { text: draft.text, stored: draft.attachments } : {}),
      (error) => !signal.aborted && !isDisconnected(error) && setFailed(true),
    )
    return () => reading.abort()
  }, [peer, drafts, botId, conversationId, draftKey, failed])
  return failed ? () => setFailed(false) : undefined
}
