/*
 * Offers to move a command to the background for as long as the peer reports it as active. The
 * state has two sources: one `foregroundCommands.get` answer for the given ids, and the
 * `foregroundCommands.changed` events for the same bot, run and tool call. A click only sends the
 * request; whether the button stays, is disabled or goes away follows from the state that comes
 * in.
 */
import { useEffect, useState } from 'react'

import type { ForegroundCommandState } from '#contract/execution/commandMethods.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ToolCallRow.module.css'

export interface ForegroundButtonProps {
  botId: string
  runId: string
  toolCallId: string
}

const LIMIT_MS = 15_000

/** Lets a command go on in the background, so that the Bot needn't wait for it. */
export function ForegroundButton({ botId, runId, toolCallId }: ForegroundButtonProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [state, setState] = useState<ForegroundCommandState | null>(null)
  // Subscribes before it asks, so a change that comes while the question is under way isn't
  // missed. An event for another bot, run or call must not end the read, so the ids are compared
  // first.
  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const unsubscribe = peer.on('foregroundCommands.changed', (changed) => {
      if (changed.botId !== botId || changed.runId !== runId || changed.toolCallId !== toolCallId) return
      // What comes as an event is newer than the answer.
      reading.abort()
      setState(changed)
    })
    // The signal is looked at again in `then`, because an answer may have resolved just before the
    // abort. A read that fails or runs out of time leaves the state as it was, and a later event
    // can still fill it.
    peer.call('foregroundCommands.get', { botId, runId, toolCallId }, { signal: reading.signal, timeoutMs: LIMIT_MS }).then(
      (read) => reading.signal.aborted || setState(read),
      () => {},
    )
    return () => {
      reading.abort()
      unsubscribe()
    }
  }, [peer, botId, runId, toolCallId])
  if (!state?.active) return null
  const promote = () =>
    run(
      (signal) => requirePeer(peer).call('foregroundCommands.promote', { botId, runId, toolCallId }, { signal, timeoutMs: LIMIT_MS }),
      () => 'background.actionError',
    )
  return (
    <div className={styles['promote']}>
      <Button variant="ghost" loading={busy} disabled={!peer || !state.available} onClick={() => void promote()}>{t('background.promote')}</Button>
      {state.reason === 'limit' && <span>{t('background.limit')}</span>}
      {error && <span role="alert">{t(error)}</span>}
    </div>
  )
}
