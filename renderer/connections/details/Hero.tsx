import type { ReactNode } from 'react'

import styles from './details.module.css'

export interface HeroProps {
  note?: ReactNode
  /** How it is, and what kind of thing it is. */
  chips?: ReactNode
  actions?: ReactNode
}

/** Says under a dialog's title how that stands of which it speaks. */
export function Hero({ note, chips, actions }: HeroProps) {
  return (
    <div className={styles['hero']}>
      <div className={styles['about']}>
        {chips}
        {note && <span className={styles['note']}>{note}</span>}
      </div>
      {actions && <div className={styles['actions']}>{actions}</div>}
    </div>
  )
}
