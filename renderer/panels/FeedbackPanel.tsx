/*
 * Collects a problem, a title and a repository, and offers to open the report, copy it or export
 * the logs. All three go through act, so they share one busy flag and one line for the outcome.
 * Opening takes two clicks, the first to ask for confirmation and the second to send.
 */
import { useState } from 'react'

import { PRODUCT_REPOSITORY } from '#contract/app/product.ts'
import { AppProfileMethods } from '#contract/app/profile.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { appVersion } from './appVersion.ts'
import styles from './panels.module.css'

/**
 * Taken from the contract of the call itself, so the form and the call judge a repository by the
 * same rule.
 */
const { repository: repositorySchema } = AppProfileMethods['app.openFeedback'].params.shape
const OPEN_MS = 20_000

/** Helps the person to report a problem in public, to copy the report, or to hand over the logs. */
export function FeedbackPanel() {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [report, setReport] = useState({ problem: '', title: '', repository: PRODUCT_REPOSITORY })
  const [confirming, setConfirming] = useState(false)
  const [done, setDone] = useState<TextKey>()
  const { repository } = report
  // The trimmed copies are checked and sent while the fields keep the raw text; trimming the state
  // itself would swallow a space as it is typed between two words.
  const problem = report.problem.trim()
  const title = report.title.trim()

  const edit = (change: Partial<typeof report>): void => {
    setReport({ ...report, ...change })
    // Any edit takes the confirmation back, so that nobody confirms one text or repository and
    // sends another.
    setConfirming(false)
  }
  // Each operation resolves to the text key that reports its success; a failure of whatever kind
  // is told as workspace.failed.
  const act = async (operation: (signal: AbortSignal) => Promise<TextKey>): Promise<void> => {
    // Cleared first, so that an earlier success does not show while the next operation runs.
    setDone(undefined)
    setDone(await run(operation, () => 'workspace.failed'))
  }
  const open = async (signal: AbortSignal): Promise<TextKey> => {
    const params = { repository, title, description: problem, confirmed: true } as const
    await requirePeer(peer).call('app.openFeedback', params, { signal, timeoutMs: OPEN_MS })
    // Reached only when the call succeeded. After a failure the confirmation still stands, and one
    // more click tries again.
    setConfirming(false)
    return 'appMenu.feedbackOpened'
  }
  const copy = async (): Promise<TextKey> => {
    const { version, platform } = await requirePeer(peer).call('app.getInfo')
    // Copying asks only for a problem, so the title line may be empty.
    await navigator.clipboard.writeText(`VeskBot v${appVersion(version)} · ${platform}\n${title}\n\n${problem}`)
    return 'appMenu.copied'
  }

  // An error goes before a success text, as there is one line for both.
  const outcome = error ?? done
  // Needed for opening only; text made of nothing but spaces counts as empty.
  const isComplete = problem !== '' && title !== '' && repositorySchema.safeParse(repository).success
  return (
    <div className={styles['panel']}>
      <TextArea
        data-dialog-initial-focus
        label={t('appMenu.problem')}
        placeholder={t('appMenu.problemHint')}
        rows={5}
        maxLength={12_000}
        disabled={busy}
        value={report.problem}
        onChange={({ target }) => edit({ problem: target.value })}
      />
      <TextField
        label={t('appMenu.feedbackTitle')}
        maxLength={200}
        disabled={busy}
        value={report.title}
        onChange={({ target }) => edit({ title: target.value })}
      />
      <TextField
        label={t('appMenu.feedbackRepository')}
        description={t('appMenu.feedbackNote')}
        placeholder="owner/repository"
        maxLength={200}
        spellCheck={false}
        disabled={busy}
        value={repository}
        onChange={({ target }) => edit({ repository: target.value })}
      />
      <p className={styles['note']}>{t('appMenu.feedbackPrivacy')}</p>
      {confirming && <p className={styles['confirm']}>{t('appMenu.feedbackConfirm', { repository })}</p>}
      <div className={styles['actions']}>
        <Button disabled={busy || !peer || !isComplete} onClick={() => (confirming ? void act(open) : setConfirming(true))}>
          {t(confirming ? 'appMenu.feedbackOpenConfirmed' : 'appMenu.feedbackOpen')}
        </Button>
        <Button variant="secondary" disabled={busy || !peer || problem === ''} onClick={() => void act(copy)}>
          {t('appMenu.copyFeedback')}
        </Button>
        <Button variant="secondary" disabled={busy} onClick={() => void act(exportLogs)}>{t('settings.exportLogs')}</Button>
        <p role="status" className={styles['note']}>{outcome && t(outcome)}</p>
      </div>
    </div>
  )
}

/**
 * Goes through the desktop bridge and not the peer, so its button stays usable without a peer.
 */
async function exportLogs(): Promise<TextKey> {
  const result = await window.veskbot?.exportLogs()
  // A missing bridge gives undefined and is treated like a failed export. Throwing is what makes
  // act show an error; a result other than saved or failed is told as canceled.
  if (!result || result === 'failed') throw new Error('Logs were not exported')
  return result === 'saved' ? 'settings.logsExported' : 'setup.logsCanceled'
}
