import { Icon } from '../kit/Icon.tsx'
import { nameWhenCut } from '../kit/nameWhenCut.ts'
import styles from './FileCard.module.css'

const KIB = 1024

const sizeText = (bytes: number): string =>
  bytes < KIB ? `${bytes} B` : bytes < KIB * KIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / KIB / KIB).toFixed(1)} MB`

export function FileCard({ name, size }: { name: string; size: number }) {
  return (
    <span className={styles['file']}>
      <Icon name="file" size={16} />
      <strong onPointerEnter={nameWhenCut}>{name}</strong>
      <span>{sizeText(size)}</span>
    </span>
  )
}
