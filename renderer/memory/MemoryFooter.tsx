/*
 * Offers the switch between active and archived memories, and a menu for what concerns all of
 * them. What is shown and how it changes comes in through `view`, while export and import run
 * through one transfer object that the import review shares. Clearing takes two steps: the menu
 * entry stores the current revision, which opens a card, and confirming there sends that same
 * revision.
 */
import { useState } from 'react'

import type { MemoryOwner } from '#contract/memory/memory.ts'

import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useT } from '../kit/texts.ts'
import styles from './memory.module.css'
import { MemoryMenu } from './MemoryMenu.tsx'
import { ImportReview } from './transfer/ImportReview.tsx'
import { useMemoryTransfer } from './transfer/useMemoryTransfer.ts'
import type { MemoryScopeState } from './useMemoryScope.ts'

export interface MemoryFooterProps {
  view: MemoryScopeState
  owner: MemoryOwner
  /**
   * Kept by the parent; the menu here just flips it.
   */
  showUndo: boolean
  setShowUndo: (show: boolean) => void
}

/** Which memories are shown, and what can be done with all of them. */
export function MemoryFooter({ view, owner, showUndo, setShowUndo }: MemoryFooterProps) {
  const t = useT()
  // While `transfer.entry` is set no further import can be started, but an export still can.
  const transfer = useMemoryTransfer(owner)
  const { data, state, show, disabled, loading, change } = view
  // Before a page has arrived both counts are 0, which hides the switch and disables clearing, so
  // no undefined revision is asked about.
  const { activeCount = 0, archivedCount = 0, revision } = data ?? {}
  /** The state that the person is asked about: what comes later is not removed with it. */
  const [clearing, setClearing] = useState<number>()
  // Archived memories count as well: with 0 active and 3 archived there is still something to
  // clear.
  const count = activeCount + archivedCount
  const clear = async (expectedRevision: number): Promise<void> => {
    // The card closes when `change` resolves to true; otherwise it stays with the revision it was
    // opened with.
    if (await change({ action: 'clear', expectedRevision })) setClearing(undefined)
  }
  // The switch needs something in the archive. If the archive is on show and its count drops to 0,
  // a plain button takes over, so there is still a way back. For 'all' the switch gets no value,
  // as neither option matches.
  return (
    <>
      <footer className={styles['footer']}>
        {archivedCount > 0 ? (
          <SegmentedControl
            label={t('memorySettings.archiveView')}
            options={[
              { value: 'active', label: t('memorySettings.activeCount', { count: activeCount }) },
              { value: 'archived', label: t('memorySettings.archivedCount', { count: archivedCount }) },
            ]}
            value={state === 'all' ? undefined : state}
            disabled={disabled}
            onValueChange={show}
          />
        ) : state === 'archived' && <Button variant="ghost" disabled={disabled} onClick={() => show('active')}>{t('memorySettings.active')}</Button>}
        <MemoryMenu
          label={t('memorySettings.moreMenu')}
          entries={[
            { icon: 'download', label: t('memorySettings.export'), disabled: disabled || transfer.busy, onClick: transfer.exportAll },
            { icon: 'file', label: t('memorySettings.import'), disabled: disabled || transfer.busy || transfer.entry !== undefined, onClick: transfer.importFile },
            { icon: 'undo', label: t('memorySettings.undoable'), disabled, onClick: () => setShowUndo(!showUndo) },
            { icon: 'eye', label: t(state === 'all' ? 'memorySettings.active' : 'memorySettings.all'), disabled, onClick: () => show(state === 'all' ? 'active' : 'all') },
            { icon: 'trash', danger: true, label: t('memorySettings.clear'), disabled: disabled || loading || count === 0, onClick: () => setClearing(revision) },
          ]}
        />
      </footer>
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
