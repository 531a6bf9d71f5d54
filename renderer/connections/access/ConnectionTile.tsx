import type { CSSProperties } from 'react'

import styles from './access.module.css'
import { letterTone, monogram } from './letters.ts'

/** Stands for what has a name but no picture. */
export function ConnectionTile({ name }: { name: string }) {
  const style: CSSProperties & Record<'--tile', string> = { '--tile': `var(--ink-${letterTone(name)})` }
  return <span aria-hidden className={styles['tile']} style={style}>{monogram(name)}</span>
}
