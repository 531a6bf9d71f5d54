/*
 * Draws one finding as a card: its severity, its file or its reviewer, its text, and two buttons
 * that hand it to the review in the context. The card keeps no state of its own.
 */
import { use } from 'react'

import type { ReviewFinding } from '#contract/changes/review.ts'

import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { useT } from '../../kit/texts.ts'
import { ReviewContext } from './context.ts'
import styles from './notes.module.css'
import { findingRef } from './requests.ts'

/**
 * Needs an entry per severity, as the chip's tone is looked up here and its text under the same
 * name in the dictionary.
 */
const tones = { security: 'danger', bug: 'warn', suggestion: 'neutral' } as const

export interface FindingCardProps {
  finding: ReviewFinding
  /** It stands at its line. */
  hasPlace?: boolean
  /** In a list of several files. */
  hasFile?: boolean
}

/** What a reviewing Bot found, which the person ignores or has mended. */
export function FindingCard({ finding, hasPlace = false, hasFile = false }: FindingCardProps) {
  const t = useT()
  // Without a review around it the card still draws, but with no reviewer's name and no buttons.
  // While a message is on its way, both buttons are disabled.
  const review = use(ReviewContext)
  const { path, severity, message } = finding
  return (
    <div role="note" data-finding={severity} className={styles['card']}>
      <p className={styles['head']}>
        <Chip tone={tones[severity]}>{t(`changes.severity.${severity}`)}</Chip>
        <strong>{hasFile ? path : t('changes.review.by', { name: review?.reviewerName ?? '' })}</strong>
        {!hasPlace && <span>{findingRef(t, finding)}</span>}
      </p>
      <p className={styles['text']}>{message}</p>
      {review && (
        <div className={styles['actions']}>
          <p className={styles['hint']}>{t('agentReview.legacy')}</p>
          <Button variant="ghost" disabled={review.busy} onClick={() => review.ignore(finding)}>{t('changes.review.ignore')}</Button>
          <Button variant="secondary" disabled={review.busy} onClick={() => review.fix(finding)}>{t('changes.review.fix')}</Button>
        </div>
      )}
    </div>
  )
}
