/*
 * Shows one review as a toggle with its status, reviewer, count and time, and reads the details
 * once it is opened. The summary from the list serves the closed row; `ReviewDetails` asks the
 * peer for the review itself and passes that answer on to `ReviewFindings`, so what is shown
 * inside rests on the later read.
 */
import { useState } from 'react'

import type { ReviewSummary } from '#contract/changes/review.ts'

import { useWorkspace } from '../base/workspace.ts'
import { useT } from '../kit/texts.ts'
import styles from './evidence.module.css'
import { RecordFailure } from './RecordFailure.tsx'
import { RecordTime } from './RecordTime.tsx'
import { ReviewFindings } from './ReviewFindings.tsx'
import { Toggle } from './Toggle.tsx'
import { useEvidenceRecord } from './useEvidenceRecord.ts'

interface ReviewRecordProps {
  summary: ReviewSummary
  revision: number
}

/** A review, and how far it can be relied on when it is opened. */
export function ReviewRecord({ summary, revision }: ReviewRecordProps) {
  const t = useT()
  // The list keys its rows by review id, so an open review stays open when a new revision brings a
  // new summary for it.
  const [isOpen, setOpen] = useState(false)
  // Before its end, none found means nothing.
  const count = (summary.status === 'done' || summary.findingsCount > 0) && t('agentReview.findingsCount', { count: summary.findingsCount })
  // A review without a reviewer of its own is put down to the Bot it belongs to.
  const reviewerId = summary.reviewerBotId ?? summary.botId
  // Undefined while the workspace has no such Bot; the line below the status then leaves the name
  // out.
  const name = useWorkspace(({ bots }) => bots.find(({ id }) => id === reviewerId)?.name)
  return (
    <>
      <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>
        <span>
          {t(`agentReview.status.${summary.status}`)}
          <small>{[name && t('agentReview.by', { name }), count].filter(Boolean).join(' · ')}</small>
        </span>
        <RecordTime at={summary.createdAt} />
      </Toggle>
      {isOpen && <ReviewDetails summary={summary} revision={revision} />}
    </>
  )
}

function ReviewDetails({ summary: { id, botId, conversationId, rootId, snapshotHash }, revision }: ReviewRecordProps) {
  const t = useT()
  const { value, error, busy, retry } = useEvidenceRecord(revision, async (peer, options) => {
    const found = await peer.call('reviewExecutions.get', { id, botId, conversationId }, options)
    // The answer has to be about the same snapshot as the row above it, or the details would
    // describe other files than the summary does.
    const isSame = found.id === id && found.botId === botId && found.conversationId === conversationId && found.rootId === rootId && found.snapshotHash === snapshotHash
    if (!isSame) throw new Error('Another review')
    return found
  })
  return (
    <div className={styles['details']}>
      {busy && !value && <p role="status">{t('common.loading')}</p>}
      {error && <RecordFailure text="agentReview.error" retry={retry} />}
      {value && (
        <>
          <p>{t(`agentReview.freshness.${value.freshness}`)}</p>
          <p>{t('agentReview.coverage', { files: value.coverage.capturedFiles, findings: value.findingsCount })}</p>
          {!value.coverage.complete && <p className={styles['note']}>{t('agentReview.partial')}</p>}
          <ReviewFindings review={value} />
        </>
      )}
    </div>
  )
}
