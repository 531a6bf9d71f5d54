/*
 * Explains a background task that keeps failing and offers the step that fits. The failure's task
 * and reason code choose the texts and the main button: memory tasks have reasons of their own,
 * others use the general run error text. Dismissing sends the failure's identity to the peer; the
 * card keeps no dismissed state itself.
 */
import type { BackgroundFailure } from '#contract/inbox/backgroundFailure.ts'
import { memoryFailureNeedsSettings, memoryFailureReason } from '#contract/memory/failureReason.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { runErrorText } from '../../common/failureText.ts'
import { messageDateTime } from '../../common/timeLabels.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './card.module.css'
import { Problem } from './Problem.tsx'

/** Work that nobody looks at and that keeps failing: why, and what helps. */
export function FailureCard({ health }: { health: BackgroundFailure }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const { openSettings, openAudit, openPage } = useNavigation()
  const { busy, error, run } = useAction()
  const { task, subject, reasonCode, streak, firstFailedAt } = health
  // Stays undefined for tasks other than the two memory ones, and everything below relies on that:
  // without a reason there is no retry or settings hint, and the code text comes from
  // `runErrorText`.
  const reason = task === 'memory_extraction' || task === 'memory_organization' ? memoryFailureReason(reasonCode) : undefined
  const needsSettings = reason !== undefined && memoryFailureNeedsSettings(reason)
  const since = t('workspace.backgroundTask.since', { time: messageDateTime(new Date(firstFailedAt), language) })
  const code = reason ? t(`memorySettings.maintenance.${reason}`) : runErrorText(reasonCode, t)
  // Task, subject and reason code together name what is dismissed. Streak and first failure time
  // are not sent, so they play no part in the request.
  const dismiss = (): void =>
    void run((signal) => requirePeer(peer).call('inbox.dismissBackgroundTask', { task, subject, reasonCode }, { signal }))
  // The main button has three cases, tried in order: a memory reason that needs settings opens the
  // models, a `routine_run` opens the routines, anything else opens the audit. A memory failure
  // that needs no settings therefore ends at the audit. A non-memory task also looks up an action
  // text by its own name, so a new task needs such a text.
  return (
    <>
      <div className={styles['lines']}>
        <p>{t('workspace.backgroundTask.streak', { count: streak })} · {since}</p>
        <p>{t('workspace.backgroundTask.reason', { code })}</p>
        {(reason === 'busy' || reason === 'network') && <p>{t('workspace.backgroundTask.memoryRetry')}</p>}
        {needsSettings && reason !== 'local_only_no_model' && <p>{t('workspace.backgroundTask.memoryCheck')}</p>}
        {task !== 'memory_extraction' && task !== 'memory_organization' && <p>{t(`workspace.backgroundTask.action.${task}`)}</p>}
        <p>{t('workspace.backgroundTask.note')}</p>
      </div>
      <div className={styles['actions']}>
        <Button variant="secondary" title={t('workspace.backgroundTaskDismissHint')} loading={busy} disabled={!peer} onClick={dismiss}>{t('workspace.backgroundTaskDismiss')}</Button>
        {needsSettings ? (
          <Button onClick={() => openSettings('models')}>{t('workspace.backgroundTaskModels')}</Button>
        ) : task === 'routine_run' ? (
          <Button onClick={() => openPage('routines')}>{t('workspace.backgroundTaskRoutines')}</Button>
        ) : (
          <Button onClick={() => openAudit()}>{t('media.multi.actionLogs')}</Button>
        )}
      </div>
      <Problem error={error} />
    </>
  )
}
