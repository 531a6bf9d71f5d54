/*
 * Draws a row that shows or hides the content below it, by its own state or by the caller's. A
 * press works out the opposite of what is shown, stores it only where the caller gives no open,
 * and tells onOpenChange either way.
 */
import { type ReactNode, useId, useState } from 'react'

import { classes } from '../classes.ts'
import { Icon, type IconName } from '../Icon.tsx'
import { IconTile, type TileTone } from '../IconTile.tsx'
import styles from './SettingsFold.module.css'

export interface SettingsFoldProps {
  title: ReactNode
  summary?: ReactNode
  /**
   * In the page only while the fold is open, so state held inside is lost on closing.
   */
  children?: ReactNode
  icon?: IconName | undefined
  tone?: TileTone
  /** Given, the caller decides; else the fold keeps its own state, closed at first. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
}

export function SettingsFold({ title, summary, children, icon, tone = 'blue', open: controlled, onOpenChange }: SettingsFoldProps) {
  const contentId = useId()
  const [ownOpen, setOwnOpen] = useState(false)
  // A false from the caller counts as given.
  const open = controlled ?? ownOpen
  const toggle = (): void => {
    if (controlled === undefined) setOwnOpen(!open)
    onOpenChange?.(!open)
  }
  return (
    <div className={styles['fold']}>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={open ? contentId : undefined}
        className={classes(styles['row'], styles['press'])}
        onClick={toggle}
      >
        {icon && <IconTile icon={icon} tone={tone} size="lg" />}
        <span className={styles['text']}>
          <span className={styles['label']}>{title}</span>
          {summary && <span className={styles['note']}>{summary}</span>}
        </span>
        <Icon name="chevronRight" size={16} className={styles['chevron']} />
      </button>
      {open && <div id={contentId} className={styles['content']}>{children}</div>}
    </div>
  )
}
