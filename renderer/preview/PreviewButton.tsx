/*
 * Draws the number of open files as a button; whether they are shown is the caller's to keep.
 */
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './PreviewButton.module.css'

interface PreviewButtonProps {
  /** How many files are open. */
  count: number
  isOpen: boolean
  onToggle: () => void
}

/** In a conversation's header: files are open beside it. */
export function PreviewButton({ count, isOpen, onToggle }: PreviewButtonProps) {
  const t = useT()
  // Stands after useT, since hooks must run in every render.
  if (count === 0) return null
  // Replaces the bare number for screen readers.
  const name = t('preview.button', { count })
  return (
    <Button variant="pill" aria-label={name} title={name} aria-expanded={isOpen} className={styles['button']} onClick={onToggle}>
      <Icon name="file" size={16} />
      <span className={styles['count']}>{count}</span>
    </Button>
  )
}
