/*
 * Lays out a paged list and picks from the state of reading which notes, rows and buttons appear.
 */
import type { ReactNode } from 'react'

import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './evidence.module.css'
import { type EvidencePages, MAX_RECORDS } from './useEvidencePages.ts'

interface RecordListProps {
  /**
   * Records are only counted here, so their type does not matter. There can be fewer rows than
   * records, since the caller may filter.
   */
  pages: EvidencePages<unknown>
  retry: () => void
  /** What stands there when there are none. */
  empty: string
  moreLabel: string
  /** A row for each record that is shown. */
  children: readonly ReactNode[]
}

/** Records with all that can be said about reading them. */
export function RecordList({ pages: { items, next, busy, error, more }, retry, empty, moreLabel, children }: RecordListProps) {
  const t = useT()
  // Counts the records read, not the rows shown. At the bound, the button for more gives way to a
  // note, but only if there are further records.
  const isFull = items.length >= MAX_RECORDS
  // Rows stay in place while busy or after an error, and the text for an empty list waits until
  // reading has ended without one.
  return (
    <>
      {busy && items.length === 0 && <p role="status" className={styles['note']}>{t('common.loading')}</p>}
      {error && <p role="alert" className={styles['error']}>{t('agentReview.error')} <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button></p>}
      {!busy && !error && children.length === 0 && <p className={styles['note']}>{empty}</p>}
      {children.length > 0 && <ul>{children}</ul>}
      {next !== null && !isFull && <Button variant="ghost" disabled={busy} onClick={more}>{moreLabel}</Button>}
      {next !== null && isFull && <p className={styles['note']}>{t('agentReview.pageBound')}</p>}
    </>
  )
}
