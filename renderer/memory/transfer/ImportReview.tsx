/*
 * Draws the current step of an import: a problem if there is one, the entry to decide on, and the
 * tally so far. It holds no state of its own; the buttons call into transfer, whose next values
 * bring the next entry.
 */
import { Button } from '../../kit/Button.tsx'
import { Card } from '../../kit/Card.tsx'
import { useT } from '../../kit/texts.ts'
import styles from '../memory.module.css'
import type { MemoryTransferState } from './useMemoryTransfer.ts'

/** One memory after another out of a file, for the person to take or leave, and what came of them. */
export function ImportReview({ transfer, disabled }: { transfer: MemoryTransferState; disabled: boolean }) {
  const t = useT()
  // The three parts depend on separate values, so the tally can stay after the last entry is gone.
  // It appears once any count is above zero.
  const { busy, error, entry, position, counts, accept, skip, cancel } = transfer
  // Blocks all three buttons, cancelling included, while the caller or the transfer is at work.
  const isDisabled = disabled || busy
  return (
    <>
      {error && <p role="alert" className={styles['problem']}>{t(error)}</p>}
      {entry && (
        <Card role="group" aria-label={t('memorySettings.importReview', position)} className={styles['proposal'] ?? ''}>
          <small>{t('memorySettings.importReview', position)} · {t(`workspace.category.${entry.category ?? 'other'}`)}</small>
          <p className={styles['text']}>{entry.text}</p>
          <div className={styles['actions']}>
            <Button disabled={isDisabled} onClick={accept}>{t('memorySettings.acceptImport')}</Button>
            <Button variant="secondary" disabled={isDisabled} onClick={skip}>{t('memorySettings.skipImport')}</Button>
            <Button variant="ghost" disabled={isDisabled} onClick={cancel}>{t('memorySettings.cancelImport')}</Button>
          </div>
        </Card>
      )}
      {Object.values(counts).some((count) => count > 0) && <p role="status" className={styles['note']}>{t('memorySettings.importResult', counts)}</p>}
    </>
  )
}
