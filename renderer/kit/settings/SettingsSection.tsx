/*
 * Draws a titled group of settings, its children in a card unless bare is set.
 */
import { type ReactNode, useId } from 'react'

import styles from './SettingsSection.module.css'

export interface SettingsSectionProps {
  id?: string
  title: string
  /** At the end of the title. */
  action?: ReactNode
  children?: ReactNode
  /** Without a card around the children. */
  bare?: boolean
}

export function SettingsSection({ id, title, action, children, bare = false }: SettingsSectionProps) {
  // Links the section to its heading, which gives it its accessible name. It is separate from id,
  // which a caller may leave out.
  const titleId = useId()
  return (
    <section id={id} aria-labelledby={titleId} className={styles['section']}>
      <header className={styles['header']}>
        <h3 id={titleId}>{title}</h3>
        {action}
      </header>
      {bare ? children : <div className={styles['card']}>{children}</div>}
    </section>
  )
}
