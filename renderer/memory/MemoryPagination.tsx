import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './memory.module.css'
import type { PageCursor } from './usePageCursor.ts'

/** The way through a list that doesn't fit on one page; `next` is where the following one starts. */
export function MemoryPagination({ cursor, next, disabled }: { cursor: PageCursor; next: string | null | undefined; disabled: boolean }) {
  const t = useT()
  if (!cursor.before && !next) return null
  return (
    <div className={styles['pages']}>
      {cursor.before && <Button variant="pill" disabled={disabled} onClick={cursor.previous}>{t('memorySettings.previous')}</Button>}
      {next && <Button variant="pill" disabled={disabled} onClick={() => cursor.next(next)}>{t('memorySettings.next')}</Button>}
    </div>
  )
}
