/*
 * Draws a skill's files as one flat list that is indented by folder depth. fileTree puts the files
 * in order and adds the folder rows, and Row then draws what each line holds. The list keeps no
 * state of its own: the caller holds the selected path and hears of a new one through onSelect.
 * Without onSelect the same rows are plain text that can't be pressed.
 */
import type { SkillPackageFile } from '#contract/skills/package.ts'

import { formatBytes } from '../../common/formatBytes.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { fileTree, type TreeRow } from './fileTree.ts'
import styles from './SkillFileList.module.css'

/**
 * Counts rows and not files, so folders use it up too: 230 rows draw the first 200 and a last line
 * that tells of 30 more.
 */
const MAX_ROWS = 200

export interface SkillFileListProps {
  label: string
  files: readonly SkillPackageFile[]
  /** The path of the one that is shown beside the list. */
  selected?: string | undefined
  onSelect?: (path: string) => void
}

/** The files of a skill in their folders, to be looked through or to choose one of them. */
export function SkillFileList({ label, files, selected, onSelect }: SkillFileListProps) {
  const t = useT()
  const rows = fileTree(files)
  return (
    <ul aria-label={label} className={styles['list']}>
      {rows.slice(0, MAX_ROWS).map((row) => (
        <li key={`${row.kind} ${row.path}`} style={{ paddingInlineStart: row.depth * 16 }}>
          {onSelect && row.kind === 'file' ? (
            <button type="button" aria-current={row.path === selected || undefined} title={row.path} className={styles['file']} onClick={() => onSelect(row.path)}>
              <Row row={row} />
            </button>
          ) : (
            <span title={row.path} className={styles['file']}><Row row={row} /></span>
          )}
        </li>
      ))}
      {rows.length > MAX_ROWS && <li className={styles['more']}>{t('skills.detail.filesMore', { count: rows.length - MAX_ROWS })}</li>}
    </ul>
  )
}

function Row({ row }: { row: TreeRow<SkillPackageFile> }) {
  const t = useT()
  // Only a file row has a file, so the kind is checked before script is read; a folder gets
  // neither the script mark nor a size.
  const isScript = row.kind === 'file' && row.file.script
  return (
    <>
      <Icon name={row.kind === 'folder' ? 'folder' : isScript ? 'terminal' : 'file'} size={16} />
      <span className={styles['name']}>{row.name}</span>
      {isScript && <span className={styles['script']}>{t('skills.detail.script')}</span>}
      {row.kind === 'file' && <span className={styles['size']}>{row.file.bytes === 0 ? '0 B' : formatBytes(row.file.bytes)}</span>}
    </>
  )
}
