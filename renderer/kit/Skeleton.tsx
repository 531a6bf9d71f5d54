import styles from './Skeleton.module.css'

export interface SkeletonProps {
  /** How many lines of text are expected. */
  lines?: number
  /** Read out in place of what isn't there yet. */
  label: string
}

/** Holds the place of a text that is still read. It shows only when that takes a while. */
export function Skeleton({ lines = 3, label }: SkeletonProps) {
  return (
    <div role="status" aria-label={label} className={styles['skeleton']}>
      {Array.from({ length: lines }, (_, index) => <span key={index} className={styles['line']} />)}
    </div>
  )
}
