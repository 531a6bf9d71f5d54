/*
 * Draws the small parts that describe one changed file: a letter for its status, its path, and its
 * line counts or a note in their place. None of these parts keeps state; what they show follows
 * from the values passed in and the current texts.
 */
import { useT } from '../../kit/texts.ts'
import { grouped } from '../../wording/amounts.ts'
import type { FileRow } from '../source/fileRow.ts'
import styles from './FileParts.module.css'
import { isImage, splitPath } from './names.ts'

const tags = { added: 'A', modified: 'M', deleted: 'D', untracked: 'U', typechange: 'T', conflicted: 'C', command: 'M' } as const

export function FileTag({ status }: Pick<FileRow, 'status'>) {
  const t = useT()
  const name = t(`changes.status.${status}`)
  return <span role="img" aria-label={name} title={name} data-status={status} className={styles['tag']}>{tags[status]}</span>
}

/** The name stays whole as long as there is room for it; the folder before it gives way first. */
export function FilePath({ path }: { path: string }) {
  const { folder, name } = splitPath(path)
  return (
    <span title={path} className={styles['path']}>
      {folder && <span className={styles['folder']}><bdi>{folder}</bdi></span>}
      <span className={styles['name']}>{name}</span>
    </span>
  )
}

export function LineSums({ added, removed }: { added: number | null; removed: number | null }) {
  // Null and zero both leave their side out, so 12 added and 0 removed shows +12 alone.
  return (
    <span className={styles['sums']}>
      {!!added && <span data-side="added">+{grouped(added)}</span>}
      {!!removed && <span data-side="removed">−{grouped(removed)}</span>}
    </span>
  )
}

export function FileStat({ file }: { file: FileRow }) {
  const t = useT()
  if (file.status === 'command') return <span className={styles['note']}>{t('changes.file.command')}</span>
  // The ending of the display name picks the words: a binary logo.png is called an image, a binary
  // data.bin isn't.
  if (file.binary) return <span className={styles['note']}>{t(isImage(file.display) ? 'changes.file.image' : 'changes.file.binary')}</span>
  return <LineSums added={file.added} removed={file.removed} />
}
