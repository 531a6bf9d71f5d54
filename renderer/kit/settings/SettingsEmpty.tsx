/*
 * Stacks an icon, a title and, where given, a body and an action. The icon is hidden from screen
 * readers, so the title has to carry the meaning by itself.
 */
import type { ReactNode } from 'react'

import { Icon, type IconName } from '../Icon.tsx'
import styles from './SettingsEmpty.module.css'

export interface SettingsEmptyProps {
  icon: IconName
  title: ReactNode
  body?: ReactNode
  action?: ReactNode
}

/** What a list shows while it holds nothing. */
export function SettingsEmpty({ icon, title, body, action }: SettingsEmptyProps) {
  return (
    <div className={styles['empty']}>
      <span aria-hidden className={styles['mark']}>
        <Icon name={icon} size={20} />
      </span>
      <div className={styles['title']}>{title}</div>
      {body && <div className={styles['body']}>{body}</div>}
      {action}
    </div>
  )
}
