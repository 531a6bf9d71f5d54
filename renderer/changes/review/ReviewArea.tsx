/*
 * Holds one review for the changes it wraps: useReview builds it, the context gives its handle to
 * the files inside, and the bar below gets the whole. A button swaps the changes for the evidence
 * view and back; the changes are hidden meanwhile, not unmounted, so open fields keep their state.
 * Without a scope neither handle nor bar is given, and just the evidence button may remain.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react'

import type { ChangesTarget } from '#contract/changes/target.ts'

import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { ReviewContext } from './context.ts'
import { EvidenceView } from './EvidenceView.tsx'
import styles from './ReviewArea.module.css'
import { ReviewBar } from './ReviewBar.tsx'
import { type ReviewedChanges, useReview } from './useReview.ts'

export interface ReviewAreaProps extends Omit<ReviewedChanges, 'target'> {
  target: ChangesTarget
  /** The changes. */
  children: ReactNode
}

/** Around the changes of a folder: what is said about them, what becomes of that, and what the work rests on. */
export function ReviewArea({ target: { conversationKey, topicId, rootId }, children, ...changes }: ReviewAreaProps) {
  const t = useT()
  // Rebuilt from its three parts, so that the object stays the same while they do, even if the
  // caller passes a new one per render.
  const target = useMemo(
    (): ChangesTarget => ({ conversationKey, ...(topicId !== undefined && { topicId }), ...(rootId !== undefined && { rootId }) }),
    [conversationKey, topicId, rootId],
  )
  const review = useReview({ ...changes, target })
  const [hasEvidence, showEvidence] = useState(false)
  const entry = useRef<HTMLButtonElement>(null)
  // The key dm:abc gives abc; a key of another kind gives none, and then there is no evidence to
  // open.
  const botId = conversationKey.startsWith('dm:') ? conversationKey.slice('dm:'.length) : undefined
  const topic = botId !== undefined && topicId !== undefined ? { botId, conversationId: topicId, rootId } : undefined
  const back = (): void => {
    showEvidence(false)
    // The button is inside the hidden area and cannot take the focus until React has shown that
    // again, hence the wait for a frame.
    requestAnimationFrame(() => entry.current?.focus({ preventScroll: true }))
  }
  const evidence = topic && <Button ref={entry} variant="ghost" onClick={() => showEvidence(true)}>{t('agentReview.title')}</Button>
  const { scope } = changes
  return (
    <ReviewContext value={scope && review.handle}>
      {hasEvidence && topic && <EvidenceView scope={topic} back={back} />}
      {/* What is written and open there stays. */}
      <div hidden={hasEvidence && topic !== undefined} className={styles['area']}>
        {children}
        {scope && <ReviewBar review={review} {...changes}>{evidence}</ReviewBar>}
        {!scope && evidence && <footer className={styles['bar']}><div className={styles['row']}><span className={styles['space']} />{evidence}</div></footer>}
      </div>
    </ReviewContext>
  )
}
