/*
 * Starts a tidying run on request, shows how the last one ended, and offers to undo it or to list
 * its changes. The summary comes from two places: the answer to a run started here, and a reading
 * of the last run, repeated when the peer changes, a run is reported as finished or a budget is
 * saved. Running, undoing and listing share one action, so while one of them is at work the
 * buttons and the options below are held back.
 */
import { useEffect, useState } from 'react'

import type { MemoryDreamSummary } from '#contract/memory/maintenance.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import { memoryFailureNeedsSettings } from '#contract/memory/failureReason.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useT } from '../../kit/texts.ts'
import styles from '../memory.module.css'
import { MemoryFallbackNotice } from '../MemoryNotices.tsx'
import { MemoryDreamSettings, type MemoryDreamSettingsProps } from './MemoryDreamSettings.tsx'

type Changes = readonly { proposalId: string; botName: string; text: string }[]

/**
 * Proposals count although they still wait for an answer: 2 merged, 0 retired and 1 proposed make
 * 3. At 0 the row with undo and changes is left out.
 */
const changeCount = ({ merged, retired, proposed }: MemoryDreamSummary): number => merged + retired + proposed

/** Has what is remembered tidied up, and tells what came of it the last time. */
export function MemoryDreams({ dailyUsage, budgetFocus }: Pick<MemoryDreamSettingsProps, 'dailyUsage' | 'budgetFocus'>) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [summary, setSummary] = useState<MemoryDreamSummary | null>(null)
  const [changes, setChanges] = useState<Changes>()
  // Kept apart from the summary, because an earlier run that was merely read again must not be
  // announced as having found nothing.
  const [foundNothing, setFoundNothing] = useState(false)
  const [revision, setRevision] = useState(0)
  // The open list may belong to an earlier run, so it is closed before the last run is read again.
  const refresh = (): void => {
    setChanges(undefined)
    setRevision((now) => now + 1)
  }
  useRpcEvent('memory.dream.finished', refresh)
  // Every reading has its own signal, which ends when the peer or the revision changes or the view
  // goes, so that an outdated reading is given up.
  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    // What was known stays to be read.
    peer.call('memory.dream.last', undefined, { signal: reading.signal }).then(setSummary, () => {})
    return () => reading.abort()
  }, [peer, revision])

  const dream = async (): Promise<void> => {
    // Cleared before the call, or the notice of the run before would stand there while the new one
    // works.
    setFoundNothing(false)
    const done = await run((signal) => requirePeer(peer).call('memory.dream.run', { ownerInitiated: true }, { signal }), describe)
    // Without a result the earlier summary stays; what went wrong is told through the error.
    if (!done) return
    setSummary(done)
    // Only a run that reached its end may say so: one that was limited with 0 changes shows its
    // limit instead.
    setFoundNothing(done.status === 'done' && changeCount(done) === 0)
  }
  // Works as a toggle: a list that is there is dropped without a call, otherwise the changes of
  // this run are fetched. If that brings nothing, the list stays undefined and the button still
  // reads as closed.
  const show = async ({ id }: MemoryDreamSummary): Promise<void> => {
    if (changes) return setChanges(undefined)
    setChanges(await run((signal) => requirePeer(peer).call('memory.dream.changes', { id }, { signal }), describe))
  }
  const problem = summary && problemOf(summary, t)
  return (
    <SettingsSection title={t('memorySettings.dream.heading')}>
      <SettingsRow label={t('memorySettings.dream.lead')} note={t('memorySettings.dream.sharedNote')}>
        <Button variant="secondary" loading={busy} disabled={!peer} onClick={() => void dream()}>{t('memorySettings.dream.run')}</Button>
      </SettingsRow>
      {foundNothing && <SettingsLine role="status">{t('memorySettings.dream.empty')}</SettingsLine>}
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
      {problem && <SettingsLine tone={summary.budgetUpdated ? undefined : 'warn'}>{problem}</SettingsLine>}
      {summary?.fallback && <MemoryFallbackNotice fallback={summary.fallback} partial={summary.status !== 'done'} />}
      {summary && changeCount(summary) > 0 && (
        <SettingsRow label={t('memorySettings.dream.title')} note={t('memorySettings.dream.summary', { merged: summary.merged, retired: summary.retired, proposed: summary.proposed })}>
          {summary.undoable && (
            <Button
              variant="pill"
              disabled={busy}
              onClick={() => void run((signal) => requirePeer(peer).call('memory.dream.undo', { id: summary.id }, { signal }), describe)}
            >
              {t('memorySettings.undo')}
            </Button>
          )}
          <Button variant="pill" disabled={busy} aria-expanded={changes !== undefined} onClick={() => void show(summary)}>{t('memorySettings.dream.changes')}</Button>
        </SettingsRow>
      )}
      {changes && (
        <ul aria-label={t('memorySettings.dream.changes')} className={styles['changes']}>
          {changes.map(({ proposalId, botName, text }) => <li key={proposalId}><b>{botName}</b> · {text}</li>)}
          {summary && summary.proposed > 0 && <li>{t('memorySettings.dream.waiting')}</li>}
        </ul>
      )}
      <MemoryDreamSettings dailyUsage={dailyUsage} budgetFocus={budgetFocus} disabled={!peer || busy} onBudgetSaved={refresh} />
    </SettingsSection>
  )
}

/**
 * Tells one case apart, that a run is already going; anything else gets the general text. Run,
 * undo and changes all use it.
 */
const describe = (error: unknown): TextKey =>
  error instanceof RpcError && error.message === 'memory_dream_busy' ? 'memorySettings.dream.busy' : 'memorySettings.failed'

/** Why the last time ended before its end. */
function problemOf({ status, failureReason: reason, budgetUpdated }: MemoryDreamSummary, t: Translator): string | undefined {
  // Comes before the budget, so a failure is named even if the budget was changed since. A missing
  // model has its own text and is therefore asked for ahead of the general check; a missing reason
  // reads as failed.
  if (status === 'failed') {
    if (reason === 'local_only_no_model') return t('memorySettings.dream.localOnlyNoModel')
    if (reason && memoryFailureNeedsSettings(reason)) return t('memorySettings.dream.runFailed')
    return t('memorySettings.dream.runStopped', { reason: t(`memorySettings.maintenance.${reason ?? 'failed'}`) })
  }
  // Goes ahead of the limit: a run that ended with budget_exhausted no longer reports the day's
  // limit once the budget was updated, and its line loses the warning tone.
  if (budgetUpdated) return t('memorySettings.dream.budgetUpdated')
  if (status === 'limited') return t(reason === 'budget_exhausted' ? 'memorySettings.dream.dailyLimited' : 'memorySettings.dream.limited')
  // Undefined for a run that is done, so no line appears.
  return status === 'interrupted' ? t('memorySettings.dream.interrupted') : undefined
}
