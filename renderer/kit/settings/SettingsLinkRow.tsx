/*
 * Makes a whole row one button, with its label, an optional icon, note and trailing part, and a
 * chevron. A press anywhere on it calls onClick, and disabled turns off the row as a whole.
 * Nothing passed in may be a control itself, as HTML allows none inside a button.
 */
import type { ReactNode } from 'react'

import { classes } from '../classes.ts'
import { Icon, type IconName } from '../Icon.tsx'
import { IconTile, type TileTone } from '../IconTile.tsx'
import styles from './rows.module.css'

export interface SettingsLinkRowProps {
  label: ReactNode
  note?: ReactNode
  icon?: IconName | undefined
  /**
   * Has an effect only together with an icon.
   */
  tone?: TileTone
  /** Before the chevron. */
  trailing?: ReactNode
  onClick?: () => void
  disabled?: boolean
}

/** A row that leads to a page of its own. */
export function SettingsLinkRow({ label, note, icon, tone = 'blue', trailing, onClick, disabled }: SettingsLinkRowProps) {
  return (
    <button type="button" disabled={disabled} className={classes(styles['row'], styles['press'])} onClick={onClick}>
      {icon && <IconTile icon={icon} tone={tone} size="lg" />}
      <span className={styles['text']}>
        <span className={styles['label']}>{label}</span>
        {note && <span className={styles['note']}>{note}</span>}
      </span>
      {trailing && <span className={styles['trailing']}>{trailing}</span>}
      <Icon name="chevronRight" size={16} className={styles['chevron']} />
    </button>
  )
}
