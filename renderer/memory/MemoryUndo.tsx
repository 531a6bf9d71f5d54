/*
 * Lists the changes that can be taken back, each with a button, and the paging for them. It keeps
 * no state: undoing is passed to the parent by id, and turning pages goes through the given
 * cursor.
 */
import type { MemoryPage } from '#contract/memory/methods.ts'

import { messageDateTime } from '../common/timeLabels.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useTexts } from '../kit/texts.ts'
import { MemoryPagination } from './MemoryPagination.tsx'
import type { PageCursor } from './usePageCursor.ts'

export interface MemoryUndoProps {
  /**
   * The rows, and where the following page starts.
   */
  data: Pick<MemoryPage, 'undoable' | 'undoNext'>
  cursor: PageCursor
  disabled: boolean
  /**
   * Gets the id of the pressed row.
   */
  undo: (proposalId: string) => void
}

/** The last changes, as far as they can be taken back. */
export function MemoryUndo({ data: { undoable, undoNext }, cursor, disabled, undo }: MemoryUndoProps) {
  const { t, language } = useTexts()
  // An empty list keeps its section and says so. The paging stands outside that section, so an
  // empty later page still has its way back.
  return (
    <>
      <SettingsSection title={t('memorySettings.undoable')}>
        {undoable.map(({ id, action, text, createdAt }) => (
          <SettingsRow key={id} label={text} note={`${t(`group.memoryAction.${action}`)} · ${messageDateTime(new Date(createdAt), language)}`}>
            <Button variant="pill" disabled={disabled} onClick={() => undo(id)}>{t('memorySettings.undo')}</Button>
          </SettingsRow>
        ))}
        {undoable.length === 0 && <SettingsLine>{t('memorySettings.undoEmpty')}</SettingsLine>}
      </SettingsSection>
      <MemoryPagination cursor={cursor} next={undoNext} disabled={disabled} />
    </>
  )
}
