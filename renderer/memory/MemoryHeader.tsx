/*
 * Shows the lead text given by the caller, a button for adding and a menu for what concerns all
 * memories. Counts, shown state and changes come from `view`; adding and the undo list are left to
 * the parent. Clearing goes from the menu to a confirmation card that holds the revision of that
 * moment, and from there to `change`.
 */
import { type ReactNode, useState } from 'react'

import type { MemoryOwner } from '#contract/memory/memory.ts'

import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { MoreMenu } from '../kit/menu/MoreMenu.tsx'
import { useT } from '../kit/texts.ts'
import styles from './memory.module.css'
import { ImportReview } from './transfer/ImportReview.tsx'
import { useMemoryTransfer } from './transfer/useMemoryTransfer.ts'
import type { MemoryScopeState } from './useMemoryScope.ts'

export interface MemoryHeaderProps {
  view: MemoryScopeState
  owner: MemoryOwner
  add: () => void
  /**
   * Just asks for the flip: whether the undo list is open is known to the parent.
   */
  toggleUndo: () => void
  /** What these memories are for. */
  children: ReactNode
}

/** What can be done with all memories of an owner. */
export function MemoryHeader({ view, owner, add, toggleUndo, children }: MemoryHeaderProps) {
  const t = useT()
  // The menu entries and the import review share this one object, so both see the same `busy` and
  // `entry`.
  const transfer = useMemoryTransfer(owner)
  const { data, state, show, disabled, loading, change } = view
  // Without a page both counts are 0, and their sum keeps clearing disabled. Archived memories
  // count too: 0 active and 2 archived make 2, so clearing is offered.
  const { activeCount = 0, archivedCount = 0, revision } = data ?? {}
  /** The state that the person is asked about: what comes later is not removed with it. */
  const [clearing, setClearing] = useState<number>()
  // A running transfer holds back export, import and clearing; adding, the undo list and the
  // change of view wait for `disabled` alone.
  const isBusy = disabled || transfer.busy
  const clear = async (expectedRevision: number): Promise<void> => {
    // Awaited, so the card stays until the answer is there. The result is not looked at, because
    // the card closes on success and refusal alike.
    await change({ action: 'clear', expectedRevision })
    // When something has changed meanwhile, the person has to be asked anew.
    setClearing(undefined)
  }
  return (
    <>
      <header className={styles['lead']}>
        {children}
        <div className={styles['actions']}>
          <Button variant="pill" disabled={disabled} onClick={add}>{t('memorySettings.add')}</Button>
          <MoreMenu
            label={t('memorySettings.moreMenu')}
            entries={[
              { icon: 'download', label: t('memorySettings.export'), disabled: isBusy, onClick: transfer.exportAll },
              { icon: 'file', label: t('memorySettings.import'), disabled: isBusy || transfer.entry !== undefined, onClick: transfer.importFile },
              { icon: 'undo', label: t('memorySettings.undoable'), disabled, onClick: toggleUndo },
              { icon: 'eye', label: t(state === 'all' ? 'memorySettings.active' : 'memorySettings.all'), disabled, onClick: () => show(state === 'all' ? 'active' : 'all') },
              { icon: 'trash', danger: true, label: t('memorySettings.clear'), disabled: isBusy || loading || activeCount + archivedCount === 0, onClick: () => setClearing(revision) },
            ]}
          />
        </div>
      </header>
      <ImportReview transfer={transfer} disabled={disabled} />
      {clearing !== undefined && (
        <Card role="group" aria-label={t('memorySettings.clear')} className={styles['proposal'] ?? ''}>
          <p>{t('memorySettings.clearConfirm')}</p>
          <div className={styles['actions']}>
            <Button danger disabled={disabled} onClick={() => void clear(clearing)}>{t('memorySettings.clear')}</Button>
            <Button variant="ghost" disabled={disabled} onClick={() => setClearing(undefined)}>{t('common.cancel')}</Button>
          </div>
        </Card>
      )}
    </>
  )
}
