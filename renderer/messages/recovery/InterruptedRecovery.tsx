/*
 * Recognises replies that were cut off by an interrupted run, and shows a band with a button that
 * asks the brain to resume that run. A request that was accepted, or one whose fate is unknown,
 * locks the button, while a plain failure leaves it open for another try.
 */
import { useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { RUN_INTERRUPTED } from '#contract/runs/run.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './InterruptedRecovery.module.css'

/** The application ended under the reply; the person did not stop it. */
export const interruptedMessage = (message: Pick<Message, 'status' | 'usage'>): boolean =>
  message.status === 'aborted' && recordedFact(message, 'stopReason') === RUN_INTERRUPTED

/**
 * The longest wait for an answer to the resume request.
 */
const RESUME_MS = 30_000

/** Lets a Bot go on with what was interrupted. */
export function InterruptedRecovery({ message: { conversationId, runId }, botId }: { message: Message; botId: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [isRequested, setRequested] = useState(false)
  // Without an answer the run may go on already, and must not be started twice.
  const mayGoOn = error === 'chat.resumeUncertain'
  const resume = async (): Promise<void> => {
    // Repeats the conditions that disable the button, except for the peer, which `requirePeer`
    // checks inside the action.
    if (!runId || isRequested || mayGoOn) return
    const accepted = await run(
      (signal) => requirePeer(peer).call('runs.resume', { botId, conversationId, runId, origin: 'user' }, { signal, timeoutMs: RESUME_MS }),
      (failure) => (isUncertain(failure) ? 'chat.resumeUncertain' : 'chat.resumeFailed'),
    )
    // Never set back, so the button stays disabled and keeps its "resuming" text for as long as
    // this component is mounted.
    if (accepted) setRequested(true)
  }
  return (
    <div className={styles['band']}>
      <p role="status">{t('chat.interrupted')}</p>
      <Button variant="secondary" loading={busy} disabled={!peer || !runId || isRequested || mayGoOn} onClick={() => void resume()}>
        {t(isRequested ? 'chat.resuming' : 'common.continue')}
      </Button>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </div>
  )
}
