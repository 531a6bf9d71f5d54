import type { MouseEvent, ReactNode } from 'react'

import { Button } from '../kit/Button.tsx'
import { Icon, type IconName } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { approvalCountdown, type ApprovalDeadline } from '../wording/approvalDeadline.ts'
import styles from './ApprovalCard.module.css'
import type { Answering } from './useAnswer.ts'

export function CardHeader({ icon, title }: { icon: IconName; title: string }) {
  return (
    <header className={styles['header']}>
      <Icon name={icon} size={16} />
      <h3>{title}</h3>
    </header>
  )
}

export interface AnswersProps extends Pick<Answering, 'busy' | 'error' | 'check'> {
  deadline: ApprovalDeadline
  hints?: readonly string[]
  deny: { label: string; run: () => Promise<unknown> }
  /** The ways of allowing. */
  children: ReactNode
}

/** The end of a card. Whatever is said there changes below the buttons, so that they stay where the pointer is. */
export function Answers({ busy, error, check, deadline, hints = [], deny, children }: AnswersProps) {
  const t = useT()
  const { remaining, pauses, paused, expired } = deadline
  return (
    <footer className={styles['footer']}>
      <div className={styles['answers']} onClickCapture={dropSecondClick}>
        <Button variant="secondary" disabled={expired} aria-disabled={busy} onClick={() => void deny.run()}>{deny.label}</Button>
        {children}
      </div>
      <p className={styles['state']}>
        {error ? <span role="alert">{t(error)}</span>
          : paused ? <span role="status">{t('approval.paused')}</span>
          : expired ? <span role="status">{t('approval.awaitingExpiry')}</span>
          : <span role="timer">{t(pauses ? 'approval.chatCountdown' : 'approval.countdown', { time: approvalCountdown(remaining) })}</span>}
        {(error || expired) && <button type="button" className={styles['link']} onClick={() => void check()}>{t('common.retry')}</button>}
      </p>
      {hints.map((hint) => <p key={hint} className={styles['hint']}>{hint}</p>)}
    </footer>
  )
}

/** The second click of a double click would answer whatever took the place of the card that the first one answered. */
function dropSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation()
}
