/*
 * Shows a review's findings below a toggle. `Findings` is mounted while the toggle is open, so the
 * peer is asked on opening, and closing aborts a read still under way through the hook's cleanup.
 * The answer is compared with the review it was asked for before anything of it is shown.
 */
import { useState } from 'react'

import type { ReviewSummary } from '#contract/changes/review.ts'

import { useT } from '../kit/texts.ts'
import styles from './evidence.module.css'
import { RecordFailure } from './RecordFailure.tsx'
import { Toggle } from './Toggle.tsx'
import { useEvidenceRecord } from './useEvidenceRecord.ts'

type Review = Pick<ReviewSummary, 'id' | 'botId' | 'conversationId' | 'snapshotHash' | 'findingsCount'>

/** What a review found, read when it is asked for. */
export function ReviewFindings({ review }: { review: Review }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>{t('agentReview.findings')}</Toggle>
      {isOpen && <Findings review={review} />}
    </>
  )
}

function Findings({ review: { id, botId, conversationId, snapshotHash, findingsCount } }: { review: Review }) {
  const t = useT()
  // `findingsCount` serves as the revision: a rise from 2 to 3 turns the hook's key from `2:0`
  // into `3:0` and reads again, while the findings read before stay on screen.
  const { value, error, busy, retry } = useEvidenceRecord(findingsCount, async (peer, options) => {
    const found = await peer.call('reviewExecutions.findings', { id, botId, conversationId }, options)
    // Throwing turns a mismatched answer into a failed read: the reader gets the failure text and
    // a retry instead of findings from another snapshot.
    if (found.reviewId !== id || found.snapshotHash !== snapshotHash) throw new Error('Another review')
    return found
  })
  return (
    <div className={styles['details']}>
      {busy && !value && <p role="status">{t('common.loading')}</p>}
      {error && <RecordFailure text="agentReview.error" retry={retry} />}
      {value && (
        <>
          <p className={styles['note']}>{t(`agentReview.freshness.${value.freshness}`)}</p>
          {value.findings.length === 0 && <p>{t('agentReview.noFindings')}</p>}
          <ul className={styles['findings']}>
            {value.findings.map(({ id: findingId, path, line, message }) => (
              <li key={findingId}>
                <code>{line === null ? path : `${path}:${line}`}</code>
                <p>{message}</p>
              </li>
            ))}
          </ul>
          {value.truncated && <p className={styles['note']}>{t('agentReview.partial')}</p>}
        </>
      )}
    </div>
  )
}
