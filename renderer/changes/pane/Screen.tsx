/*
 * Frames any content as a titled section with a button that leads back. That button takes the
 * focus when the screen appears, and is disabled while isBusy is set, so running work isn't left
 * through it.
 */
import type { ReactNode } from 'react'

import { IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './Screen.module.css'

/** Takes the place of the pane until the person goes back. */
export function Screen({ title, back, isBusy = false, children }: { title: string; back: () => void; isBusy?: boolean; children: ReactNode }) {
  const t = useT()
  return (
    <section aria-label={title} className={styles['screen']}>
      <header>
        <IconButton variant="ghost" autoFocus label={t('agentWork.backToChanges')} title={t('agentWork.backToChanges')} disabled={isBusy} onClick={back}><Icon name="back" size={16} /></IconButton>
        <h3>{title}</h3>
      </header>
      {children}
    </section>
  )
}
