/*
 * Reads from the brain what is left of a run, lists it, and tells the parent through `onChecked`
 * whether the run can go on. Reading starts on mount and again whenever the run, the connection or
 * the `reads` counter changes. If the files were retained, a button leads to their changes; if the
 * reading failed or the run isn't ready, another button reads again.
 */
import { useEffect, useState } from 'react'

import type { ChatRecovery } from '#contract/chat/recovery.ts'

import { useRpc } from '../../base/rpc.ts'
import { useChangesLink } from '../../changes/source/link.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ModelRecoveryDialog.module.css'

export interface RecoveryStatusProps {
  botId: string
  conversationId: string
  runId: string
  busy: boolean
  /** Hears whether the run can be gone on with. */
  onChecked: (isReady: boolean) => void
  close: () => void
}

const READ_MS = 20_000
/**
 * A run whose continuation was already requested counts as ready too, so the dialog can ask again
 * after an uncertain answer.
 */
const READY: ReadonlySet<ChatRecovery['continuation']> = new Set(['ready', 'already_requested'])

/** What is left of a run that didn't come to its end. */
export function RecoveryStatus({ botId, conversationId, runId, busy, onChecked, close }: RecoveryStatusProps) {
  const t = useT()
  const { peer } = useRpc()
  const openChanges = useChangesLink()
  // Its value is never shown; raising it makes the effect run again.
  const [reads, setReads] = useState(0)
  const [status, setStatus] = useState<ChatRecovery | 'failed'>()
  // `onChecked` is a dependency, so it must keep its identity, as a state setter does. A function
  // made anew on each render of the parent would abort and restart the reading each time. Without
  // a peer nothing is called and the loading text stays until one arrives.
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    peer?.call('chat.recovery', { botId, conversationId, runId }, { signal, timeoutMs: READ_MS }).then(
      (read) => {
        // An answer to an aborted reading belongs to an older run or attempt and must not
        // overwrite the newer one.
        if (signal.aborted) return
        setStatus(read)
        onChecked(READY.has(read.continuation))
      },
      () => !signal.aborted && setStatus('failed'),
    )
    return () => reading.abort()
  }, [peer, botId, conversationId, runId, onChecked, reads])
  const readAgain = (): void => {
    // Withdrawn before the new reading starts, so the parent can't submit on an outdated answer.
    onChecked(false)
    setStatus(undefined)
    setReads((now) => now + 1)
  }
  // The `typeof` check rules out both the loading state and 'failed', which carry no checkpoint.
  const hasFiles = typeof status === 'object' && status.fileCheckpoint?.state === 'retained'
  return (
    <section aria-label={t('recovery.status')} className={styles['status']}>
      {status === undefined && <p role="status">{t('common.loading')}</p>}
      {status === 'failed' && <p role="alert">{t('recovery.readFailed')}</p>}
      {typeof status === 'object' && (
        <ul>
          <li>{t(`recovery.continuation.${status.continuation}`)}</li>
          <li>{t(`recovery.session.${status.session.state}`)}</li>
          {hasFiles && <li>{t('recovery.filesRetained')}</li>}
        </ul>
      )}
      <div className={styles['actions']}>
        {hasFiles && openChanges && (
          <Button
            variant="ghost"
            disabled={busy}
            onClick={() => {
              openChanges({ scope: 'turn', runId })
              close()
            }}
          >
            {t('recovery.openFiles')}
          </Button>
        )}
        {status !== undefined && !(typeof status === 'object' && READY.has(status.continuation)) && (
          <Button variant="ghost" disabled={busy || !peer} onClick={readAgain}>{t('recovery.refresh')}</Button>
        )}
      </div>
    </section>
  )
}
