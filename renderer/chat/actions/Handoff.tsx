/*
 * Requests a written summary of the given messages and shows it with ways to write it again or
 * remove it. The summary itself belongs to the parent: it comes in as a prop and goes back through
 * the change callback, while busy and error stay with the action hook here.
 */
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './TransferDialog.module.css'

export interface HandoffSummary {
  text: string
  limited: boolean
  sourceCount: number
}

export interface HandoffProps {
  source: { conversationId: string; messageIds: string[] }
  summary: HandoffSummary | undefined
  disabled: boolean
  change: (summary: HandoffSummary | undefined) => void
}

/** Has a summary written for whoever is to go on with the work, which the person reads before it is sent. */
export function Handoff({ source, summary, disabled, change }: HandoffProps) {
  const { language, t } = useTexts()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const write = async (): Promise<void> => {
    // The person's language goes along with the source. Any failure is shown as the same text,
    // whatever its cause.
    const written = await run((signal) => requirePeer(peer).call('messages.handoff', { ...source, language }, { signal }), () => 'messages.handoffFailed')
    // Without a result nothing is passed on, so a summary that was there before a failed rewrite
    // stays.
    if (written) change(written)
  }
  // Writing needs a peer, but removing is purely local and works without one. Removing is held
  // back while a rewrite runs, whose result would otherwise bring a summary back.
  return (
    <section aria-label={t('messages.handoffTitle')} className={styles['handoff']}>
      {summary ? (
        <>
          <h3>{t('messages.handoffTitle')}</h3>
          <p className={styles['summary']}>{summary.text}</p>
          {summary.limited && <p className={styles['note']}>{t('messages.handoffLimited')}</p>}
        </>
      ) : (
        <p className={styles['note']}>{t('messages.handoffHint')}</p>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      <div>
        <Button variant="secondary" loading={busy} disabled={disabled || !peer} onClick={() => void write()}>
          {t(summary ? 'messages.regenerateHandoff' : 'messages.handoff')}
        </Button>
        {summary && <Button variant="ghost" disabled={disabled || busy} onClick={() => change(undefined)}>{t('messages.removeHandoff')}</Button>}
      </div>
    </section>
  )
}
