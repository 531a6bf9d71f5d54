import type { ChangeRoot, ChangesGit } from '#contract/changes/status.ts'

import { useT } from '../../kit/texts.ts'
import styles from './Uncommitted.module.css'

export interface FolderNotesProps {
  git: Extract<ChangesGit, { state: 'repo' }>
  role: ChangeRoot['role']
  /** Files in which two versions contradict each other. */
  conflicts: number
}

/** Says in what state the folder is, where that isn't the usual one. */
export function FolderNotes({ git: { operation, subdirectory }, role, conflicts }: FolderNotesProps) {
  const t = useT()
  const notes = [
    operation && [t(`changes.operation.${operation}`), conflicts > 0 && t('changes.operation.conflicts', { count: conflicts }), t('changes.operation.viewOnly')].filter(Boolean).join(' '),
    subdirectory ? t('changes.repo.subdirectory', { path: subdirectory }) : role === 'readonly' && t('changes.readonly.root'),
  ].filter(Boolean)
  return notes.map((note, index) => <p key={index} role="status" data-warns={(index === 0 && operation !== null) || undefined} className={styles['note']}>{note}</p>)
}
