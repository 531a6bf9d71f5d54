/*
 * Draws one list item for a chosen folder: its icon, name, path and a coloured tag, followed by
 * the actions its role allows. A primary folder can become read-only, a read-only one can become
 * primary, and a writable one can only be removed. The home folder gets no buttons. Each click
 * goes through `act` with the model call wrapped in a function, so the row keeps no state and
 * changes nothing itself.
 */
import { MAX_READONLY_FOLDERS } from '#contract/topics/folders.ts'

import { Chip } from '../kit/Chip.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useT } from '../kit/texts.ts'
import { folderName } from './folderLabel.ts'
import styles from './FolderPickerRow.module.css'
import type { FolderEntry, FolderModel } from './model.ts'

export interface FolderPickerRowProps {
  folder: FolderEntry
  role: 'primary' | 'writable' | 'readonly'
  model: FolderModel
  locked: boolean
  /** Closes the panel before the action. */
  act: (action: () => void) => void
}

const tones = { primary: 'amber', writable: 'orange', readonly: 'teal' } as const

export function FolderPickerRow({ folder, role, model, locked, act }: FolderPickerRowProps) {
  const t = useT()
  const { id, path } = folder
  const isHome = id === 'home'
  const name = folderName(folder, model, t)
  // Blocks only the step from primary to read-only, which would make that list longer. A read-only
  // folder can still become primary when the list is full.
  const isFull = model.readonly.length >= MAX_READONLY_FOLDERS
  // The test is whether a writable list exists, not whether it has entries: with `writable: []` a
  // primary folder is tagged `folders.primaryWritable`, with `undefined` it shares
  // `folders.writable`.
  const tag = role === 'readonly' ? 'folders.readonly' : role === 'primary' && model.writable ? 'folders.primaryWritable' : 'folders.writable'
  return (
    <li title={path} className={styles['row']}>
      <IconTile icon={isHome ? 'home' : 'folder'} tone={tones[role]} size="lg" />
      <span className={styles['name']}>{name}</span>
      {path && <span className={styles['path']}>{path}</span>}
      <Chip tone={tones[role]} className={styles['tag']}>{t(tag)}</Chip>
      {!isHome && (
        <>
          {role === 'primary' && (
            <button
              type="button"
              aria-label={t('folders.makeReadonlyNamed', { name })}
              disabled={locked || isFull}
              className={styles['change']}
              onClick={() => act(() => model.setReadonly(id))}
            >
              {t('folders.makeReadonly')}
            </button>
          )}
          {role === 'readonly' && (
            <button
              type="button"
              aria-label={t('folders.makePrimaryNamed', { name })}
              disabled={locked}
              className={styles['change']}
              onClick={() => act(() => model.setPrimary(id))}
            >
              {t('folders.makePrimary')}
            </button>
          )}
          <CloseButton
            label={t('folders.removeNamed', { name })}
            title={t('folders.remove')}
            disabled={locked}
            className={styles['remove']}
            onClick={() => act(() => model.remove(id))}
          />
        </>
      )}
    </li>
  )
}
