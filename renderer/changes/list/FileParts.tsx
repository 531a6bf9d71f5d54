import type { TurnFile } from '#contract/changes/turn.ts'

import { useT } from '../../kit/texts.ts'
import { grouped } from '../../wording/amounts.ts'
import styles from './FileParts.module.css'
import { isImage, splitPath } from './names.ts'

const tags = { add: 'A', modify: 'M', delete: 'D', command: 'M' } as const

export function FileTag({ kind }: Pick<TurnFile, 'kind'>) {
  const t = useT()
  const name = t(`changes.kind.${kind}`)
  return <span role="img" aria-label={name} title={name} data-kind={kind} className={styles['tag']}>{tags[kind]}</span>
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
  return (
    <span className={styles['sums']}>
      {!!added && <span data-side="added">+{grouped(added)}</span>}
      {!!removed && <span data-side="removed">−{grouped(removed)}</span>}
    </span>
  )
}

export function FileStat({ file }: { file: TurnFile }) {
  const t = useT()
  if (file.kind === 'command') return <span className={styles['note']}>{t('changes.file.command')}</span>
  if (file.binary) return <span className={styles['note']}>{t(isImage(file.path) ? 'changes.file.image' : 'changes.file.binary')}</span>
  return <LineSums added={file.added} removed={file.removed} />
}
