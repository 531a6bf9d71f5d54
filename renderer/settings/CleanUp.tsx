/*
 * Lets the person remove old runs by age in days. The typed text is parsed on each render, and a
 * valid number makes useEstimate ask what would go, which EstimateLine shows. The first press only
 * arms the button and the second removes. Afterwards the revision is raised, which makes the old
 * estimate void and asks for a new one.
 */
import { useEffect, useState } from 'react'

import type { Methods } from '#contract/methods.ts'
import type { Result } from '#contract/rpc/tables.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useStartupDisplay } from '../base/startup/display.ts'
import { formatBytes } from '../common/formatBytes.ts'
import { SetupError, useTask } from '../common/useTask.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './CleanUp.module.css'

const MOST_DAYS = 36_500
/**
 * How long typing must rest before an estimate is asked for.
 */
const PAUSE_MS = 250

/** Removes what Bots did step by step, once the person has seen how much that is and pressed twice. */
export function CleanUp({ onDone }: { onDone: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const startupDisplay = useStartupDisplay()
  const task = useTask()
  // Kept as text so that the field can be empty or half typed.
  const [typed, setTyped] = useState('30')
  const [confirmed, setConfirmed] = useState(false)
  const [revision, setRevision] = useState(0)
  const text = typed.trim()
  // Digits only, from 1 to MOST_DAYS: ' 30 ' gives 30 and '007' gives 7, while '1.5', '-3', '0'
  // and '36501' give undefined.
  const days = /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= MOST_DAYS ? Number(text) : undefined
  const estimate = useEstimate(days, revision)

  // The startup display is cleared first, and if that fails the runs are not touched. Without a
  // startup display that step is skipped.
  const cleanUp = async (olderThanDays: number): Promise<void> => {
    await task.run(async () => {
      // The first screen of the next start must not show what is gone.
      await startupDisplay?.clear().catch(() => {
        throw new SetupError('startup.clearFailed')
      })
      const done = await requirePeer(peer).call('runs.cleanup', { olderThanDays, confirmed: true }).catch(() => {
        throw new SetupError('settings.runCleanupError')
      })
      const files = done.sessionFiles + done.resultFiles
      task.setSuccess(t('settings.runCleanupDone', { runs: done.runs, files, size: formatBytes(done.freedBytes ?? 0) }))
    })
    // The next clean-up needs two presses again, and the estimate is asked for anew.
    setConfirmed(false)
    setRevision((now) => now + 1)
    onDone()
  }
  // Waits for the estimate to be answered; 'failed' counts as an answer here.
  const press = (): void => {
    if (days === undefined || !estimate) return
    if (confirmed) void cleanUp(days)
    else setConfirmed(true)
  }
  // Editing the days takes back the confirmation, so a second press cannot apply to a number other
  // than the one confirmed. An empty field disables the button but shows no error.
  return (
    <>
      <SettingsRow label={t('settings.runCleanup')} note={t('settings.runCleanupNote')}>
        <span aria-hidden className={styles['word']}>{t('settings.runCleanupDays')}</span>
        <TextField
          label={`${t('settings.runCleanupDays')} (${t('settings.days')})`}
          hideLabel
          inputMode="numeric"
          autoComplete="off"
          className={styles['days']}
          value={typed}
          disabled={task.busy}
          aria-invalid={(text !== '' && days === undefined) || undefined}
          onChange={({ target }) => {
            setTyped(target.value)
            setConfirmed(false)
          }}
        />
        <span aria-hidden className={styles['word']}>{t('settings.days')}</span>
        <Button
          variant={confirmed ? 'primary' : 'secondary'}
          danger={confirmed}
          loading={task.busy}
          disabled={!peer || days === undefined || !estimate}
          onClick={press}
        >
          {t(confirmed ? 'settings.runCleanupConfirm' : 'settings.runCleanupAction')}
        </Button>
      </SettingsRow>
      {text !== '' && days === undefined && <SettingsLine tone="danger" role="alert">{t('common.numberRange', { min: 1, max: MOST_DAYS })}</SettingsLine>}
      {peer && days !== undefined && <EstimateLine days={days} estimate={estimate} retry={() => setRevision((now) => now + 1)} />}
      {task.error && <SettingsLine tone="danger" role="alert">{task.error}</SettingsLine>}
      {task.success && <SettingsLine tone="ok" role="status">{task.success}</SettingsLine>}
    </>
  )
}

type Estimate = Result<typeof Methods, 'runs.cleanupEstimate'> | 'failed'

/**
 * Goes from the least known to the most: waiting, failed, incomplete, complete. Incomplete comes
 * before the check for zero, so a count of 0 that is not final is not shown as nothing to remove.
 */
function EstimateLine({ days, estimate, retry }: { days: number; estimate: Estimate | undefined; retry: () => void }) {
  const t = useT()
  if (!estimate) return <SettingsLine role="status">{t('settings.runCleanupEstimateLoading')}</SettingsLine>
  const again = <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button>
  if (estimate === 'failed') return <SettingsLine tone="warn" role="alert" action={again}>{t('settings.runCleanupEstimateError')}</SettingsLine>
  const { runs, files, bytes, incomplete } = estimate
  const amount = { runs, files, size: formatBytes(bytes) }
  if (incomplete) return <SettingsLine role="status" action={again}>{t('settings.runCleanupEstimateIncomplete', amount)}</SettingsLine>
  return <SettingsLine role="status">{runs + files === 0 ? t('settings.runCleanupEstimateEmpty', { days }) : t('settings.runCleanupEstimate', amount)}</SettingsLine>
}

/** What a clean-up would remove; nothing until that is known for just these days. */
function useEstimate(days: number | undefined, revision: number): Estimate | undefined {
  const { peer } = useRpc()
  // Stored with the days and revision it was asked for, so that an answer can be matched to the
  // present question.
  const [known, setKnown] = useState<{ days: number; revision: number; estimate: Estimate }>()
  useEffect(() => {
    if (!peer || days === undefined) return
    const asking = new AbortController()
    const { signal } = asking
    // An aborted call may still end in a rejection, which would otherwise be stored as 'failed'.
    const take = (estimate: Estimate): void => {
      if (!signal.aborted) setKnown({ days, revision, estimate })
    }
    // Typing 120 quickly passes through 1 and 12, but each key clears the timer before it, so only
    // 120 is asked for.
    const timer = setTimeout(() => {
      peer.call('runs.cleanupEstimate', { olderThanDays: days }, { signal, timeoutMs: 15_000 }).then(take, () => take('failed'))
    }, PAUSE_MS)
    return () => {
      clearTimeout(timer)
      asking.abort()
    }
  }, [peer, days, revision])
  // An answer for other days or an older revision is hidden in the very render in which they
  // change, before the effect has run.
  return known && known.days === days && known.revision === revision ? known.estimate : undefined
}
