/*
 * Draws the evidence panel with a way back, and moves the focus to the back button when it
 * appears.
 */
import { useEffect, useRef } from 'react'

import { EvidencePanel, type EvidenceScope } from '../../evidence/EvidencePanel.tsx'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ReviewArea.module.css'

/** In place of the changes: what the Bot's work in this conversation rests on. */
export function EvidenceView({ scope, back }: { scope: EvidenceScope; back: () => void }) {
  const t = useT()
  const button = useRef<HTMLButtonElement>(null)
  // Runs once after mounting, as the button that opened this view gets hidden and would lose the
  // focus; preventScroll keeps the page from jumping.
  useEffect(() => button.current?.focus({ preventScroll: true }), [])
  return (
    <section aria-label={t('agentReview.title')} className={styles['evidence']}>
      <Button ref={button} variant="ghost" onClick={back}>
        <Icon name="back" size={16} />
        {t('changes.review.back')}
      </Button>
      <EvidencePanel {...scope} expanded />
    </section>
  )
}
