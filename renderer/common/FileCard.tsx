/*
 * Shows a file's name and size beside an icon; a size of zero is written here instead of being
 * left to formatBytes.
 */
import { Icon } from '../kit/Icon.tsx'
import { nameWhenCut } from '../kit/nameWhenCut.ts'
import styles from './FileCard.module.css'
import { formatBytes } from './formatBytes.ts'

export function FileCard({ name, size }: { name: string; size: number }) {
  return (
    <span className={styles['file']}>
      <Icon name="file" size={16} />
      <strong onPointerEnter={nameWhenCut}>{name}</strong>
      <span>{size === 0 ? '0 B' : formatBytes(size)}</span>
    </span>
  )
}
