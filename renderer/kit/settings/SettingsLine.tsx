import type { ReactNode } from 'react'

import type { StatusTone } from '../tones.ts'
import styles from './SettingsLine.module.css'
import { ToneDot } from './ToneDot.tsx'

export interface SettingsLineProps {
  children?: ReactNode
  tone?: StatusTone | undefined
  /** A tone of its own, or "none"; without it the dot has the text's. */
  dot?: string | undefined
  /** After the text. */
  action?: ReactNode
  role?: 'status' | 'alert'
}

/** A status or a hint among the rows of a card. */
export function SettingsLine({ children, tone, dot = tone, action, role }: SettingsLineProps) {
  return (
    <div className={styles['line']} data-tone={tone}>
      {dot && dot !== 'none' && <ToneDot tone={dot} />}
      <div role={role} className={styles['text']}>{children}</div>
      {action}
    </div>
  )
}
