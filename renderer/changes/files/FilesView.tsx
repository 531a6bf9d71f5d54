import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'

import type { DiffHunk } from '#contract/changes/diff.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'

import { DiffView, type DiffViewProps } from '../diff/DiffView.tsx'
import type { FilesPlace } from '../diff/useOpenFile.ts'
import { FileList, type FileSelection } from '../list/FileList.tsx'
import { createRows } from '../list/rows.ts'
import type { ListViewHandle } from '../list/useListView.ts'
import { FileNotes } from '../review/FileNotes.tsx'
import type { FileRow } from '../source/fileRow.ts'
import type { FileVersions, VersionPair } from '../source/version.ts'
import styles from './FilesView.module.css'

export interface FilesViewProps {
  target: ChangesTarget
  /** The same object as long as it names the same versions. */
  versions: VersionPair
  place?: FilesPlace | undefined
  files: readonly FileRow[]
  total: number
  view: ListViewHandle
  /** The key of the file whose text is shown. */
  opened: string | undefined
  open: (key: string | undefined) => void
  /** Room for the files and the text of one of them side by side. */
  wide: boolean
  selection?: FileSelection | undefined
  discard?: ((file: FileRow, hunk?: DiffHunk) => void) | undefined
  /** In place of the list when there are no files. */
  empty: ReactNode
  header?: ReactNode
  footer?: ReactNode
}

/** Changed files, and what became of the one that is open: beside the list, or in its place. */
export function FilesView({ target, versions, place, files, total, view, opened, open, wide, selection, discard, empty, header, footer }: FilesViewProps) {
  const [rowsOf] = useState(createRows)
  const listed = useMemo(() => rowsOf(files, view), [rowsOf, files, view])
  const { order } = listed
  const first = wide && opened === undefined ? order[0]?.key : undefined
  useEffect(() => {
    // Chosen once: a file that a Bot adds before it doesn't take its place.
    if (first !== undefined) open(first)
  }, [first, open])
  const file = files.find(({ key }) => key === opened) ?? (wide ? order[0] : undefined)
  const index = order.findIndex(({ key }) => key === file?.key)
  const step = (by: 1 | -1): void => {
    const next = order[index < 0 ? 0 : index + by]
    if (next) open(next.key)
  }
  const { conversationKey, topicId, rootId } = target
  const path = file?.key
  const shown = useMemo(
    (): FileVersions => ({ conversationKey, ...(topicId !== undefined && { topicId }), ...(rootId !== undefined && { rootId }), path: path ?? '', ...versions }),
    [conversationKey, topicId, rootId, path, versions],
  )
  const pressKey = (event: KeyboardEvent): void => {
    const { target: pressed } = event
    const isTyping = pressed instanceof HTMLTextAreaElement || (pressed instanceof HTMLInputElement && pressed.type !== 'checkbox')
    if (!file || isTyping || event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return
    if (event.key === 'j') step(1)
    else if (event.key === 'k') step(-1)
    else if (event.key === 'Escape' && !wide) open(undefined)
    else return
    event.preventDefault()
  }
  return (
    <div data-wide={wide || undefined} className={styles['view']} onKeyDown={pressKey}>
      <div hidden={!wide && file !== undefined} className={styles['files']}>
        {header}
        {files.length > 0 ? <FileList {...{ files, total, listed, view, selection, discard, open }} selected={path} /> : empty}
        {footer}
      </div>
      {file && (
        <ShownFile
          {...{ file, place, index, step }}
          versions={shown}
          total={order.length}
          back={wide ? undefined : () => open(undefined)}
          discard={discard && ((hunk) => discard(file, hunk))}
        />
      )}
    </div>
  )
}

/** Where it stands in place of the list it takes the focus, and gives it back. */
function ShownFile(props: DiffViewProps) {
  const isAlone = props.back !== undefined
  const view = useRef<HTMLDivElement>(null)
  const before = useRef<Element>(null)
  useLayoutEffect(() => {
    if (!isAlone) return
    before.current = document.activeElement
    view.current?.querySelector('button')?.focus({ preventScroll: true })
  }, [isAlone])
  useEffect(
    () => () => {
      if (document.activeElement === document.body && before.current instanceof HTMLElement) before.current.focus({ preventScroll: true })
    },
    [],
  )
  return <div ref={view} className={styles['shown']}><FileNotes file={props.file}><DiffView {...props} /></FileNotes></div>
}
