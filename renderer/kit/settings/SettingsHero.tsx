/*
 * Draws an icon, then the caption, title and note, and after them a block for any children. Only
 * the icon and the title are required, and the icon is hidden from screen readers.
 */
import type { ReactNode } from 'react'

import { Icon, type IconName } from '../Icon.tsx'
import styles from './SettingsHero.module.css'

export interface SettingsHeroProps {
  icon: IconName
  caption?: ReactNode
  title: ReactNode
  note?: ReactNode
  /**
   * Kept apart from the text, in a block that is left out without them.
   */
  children?: ReactNode
}

/** Opens a page with what it is about. */
export function SettingsHero({ icon, caption, title, note, children }: SettingsHeroProps) {
  return (
    <div className={styles['hero']}>
      <span aria-hidden className={styles['mark']}>
        <Icon name={icon} size={24} />
      </span>
      <div className={styles['text']}>
        {caption && <div className={styles['note']}>{caption}</div>}
        <div className={styles['title']}>{title}</div>
        {note && <div className={styles['note']}>{note}</div>}
      </div>
      {children && <div className={styles['control']}>{children}</div>}
    </div>
  )
}
