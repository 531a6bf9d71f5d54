/*
 * Fills the place of a file list with a titled notice that has room for actions, or with a
 * skeleton while an answer is awaited.
 */
import type { ReactNode } from 'react'

import type { IconName } from '../../kit/Icon.tsx'
import { IconTile, type TileTone } from '../../kit/IconTile.tsx'
import { Skeleton } from '../../kit/Skeleton.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './Empty.module.css'

/** Says why there are no files, and what can be done. */
export function Empty({ icon, tone, title, children }: { icon: IconName; tone: TileTone; title: string; children?: ReactNode }) {
  // The status role lets a screen reader announce the notice without moving the focus.
  return (
    <div role="status" className={styles['empty']}>
      <IconTile icon={icon} tone={tone} size="lg" />
      <strong>{title}</strong>
      {children}
    </div>
  )
}

export function Reading() {
  const t = useT()
  return <div className={styles['reading']}><Skeleton lines={4} label={t('common.loading')} /></div>
}
