/*
 * Shows one piece of evidence as a row that can be opened. The row is labelled from the entry at
 * hand, while the details are mounted only on opening, fetch the record by its ids, and lay it out
 * according to its kind.
 */
import { useState } from 'react'

import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'

import { useT } from '../kit/texts.ts'
import { RunLogButton } from '../messages/log/RunLogViewer.tsx'
import styles from './evidence.module.css'
import { RecordFailure } from './RecordFailure.tsx'
import { RecordTime } from './RecordTime.tsx'
import { ReviewFindings } from './ReviewFindings.tsx'
import { Toggle } from './Toggle.tsx'
import { useEvidenceRecord } from './useEvidenceRecord.ts'

interface DeliveryRecordProps {
  entry: DeliveryEvidence
  revision: number
}

/** Something that a Bot points to, and what is known of it when it is opened. */
export function DeliveryRecord({ entry, revision }: DeliveryRecordProps) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  // Uses ?? because exit code 0 is a real result: 0 is shown as 0, and only a missing code becomes
  // the text for unknown.
  const label = entry.kind === 'command' ? t('agentReview.command', { code: entry.exitCode ?? t('agentReview.unknown') }) : t(`agentReview.record.${entry.kind}`)
  return (
    <>
      <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>
        <span>{label}</span>
        <RecordTime at={entry.createdAt} />
      </Toggle>
      {isOpen && <DeliveryDetails entry={entry} revision={revision} />}
    </>
  )
}

function DeliveryDetails({ entry: { id, botId, conversationId, kind }, revision }: DeliveryRecordProps) {
  const t = useT()
  const { value, error, busy, retry } = useEvidenceRecord(revision, async (peer, options) => {
    const found = await peer.call('deliveryEvidence.get', { id, botId, conversationId }, options)
    // The answer has to agree with the row in all four fields. Throwing turns a mismatch into the
    // failure text with its retry, so a record of another conversation or kind is not shown under
    // this label.
    if (found.id !== id || found.botId !== botId || found.conversationId !== conversationId || found.kind !== kind) throw new Error('Another record')
    return found
  })
  // The loading text appears only while there is no value, so a record that is already on view
  // stays there during another reading.
  return (
    <div className={styles['details']}>
      {busy && !value && <p role="status">{t('common.loading')}</p>}
      {error && <RecordFailure text="agentReview.unavailable" retry={retry} />}
      {value && <Facts entry={value} />}
    </div>
  )
}

function Facts({ entry }: { entry: DeliveryEvidence }) {
  const t = useT()
  // Each kind has its own fields, and the switch narrows the entry to them. A new kind needs a
  // case here and a label text in DeliveryRecord.
  switch (entry.kind) {
    case 'command': {
      const code = entry.exitCode ?? t('agentReview.unknown')
      // Both conditions are needed: exit code 0 with a toolStatus other than 'done' gets the other
      // wording, and so does 'done' with exit code 2.
      const isDone = entry.exitCode === 0 && entry.toolStatus === 'done'
      return (
        <>
          <p>{t(isDone ? 'agentReview.status.commandDone' : 'agentReview.status.commandOther')} · {t('agentWork.exitCode', { code })}</p>
          {entry.logAvailable
            ? <RunLogButton runId={entry.runId} toolCallId={entry.toolCallId} command={t('agentReview.command', { code })} />
            : <p className={styles['note']}>{t('agentReview.unavailable')}</p>}
        </>
      )
    }
    case 'unverified':
      return <p>{t('agentReview.unverified', { label: entry.label })}</p>
    case 'review':
      return <ReviewFindings review={entry.review} />
    case 'screenshot':
      return <p className={styles['note']}>{t('agentReview.unavailable')}</p>
  }
}
