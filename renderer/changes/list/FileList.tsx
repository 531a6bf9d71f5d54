/*
 * Draws the panel of changed files: a summary with totals and tick-all box, a filter, notes on
 * what is left out, and a virtual list of rows. The rows arrive ready made from the caller, and
 * the view handle holds the filter text, the layout and what is unfolded; clicks go back to that
 * handle or to the caller's functions, so nothing is kept here. What the rows need beyond their
 * own item reaches them through a context, since the virtual list gives them just the item.
 */
import { createContext, useContext } from 'react'

import { IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import { VirtualList } from '../../kit/VirtualList.tsx'
import { grouped } from '../../wording/amounts.ts'
import { FileBadges, FolderBadge } from '../review/Badges.tsx'
import type { FileRow } from '../source/fileRow.ts'
import styles from './FileList.module.css'
import { FilePath, FileStat, FileTag, LineSums } from './FileParts.tsx'
import { splitPath, sumLines } from './names.ts'
import { GENERATED, type ListRow, type ListRows } from './rows.ts'
import type { ListViewHandle } from './useListView.ts'

/** Files may be ticked, to do something with all of them. */
export interface FileSelection {
  /** What ticking all of them is called. */
  label: string
  /**
   * Keys that are ticked. One that isn't in the possible set too is drawn without a tick.
   */
  chosen: ReadonlySet<string>
  possible: ReadonlySet<string>
  disabled: boolean
  /**
   * Sets the given keys to one state: a row sends its own key, the box at the top sends many at
   * once.
   */
  choose: (keys: readonly string[], isChosen: boolean) => void
  /** Why a file can't be ticked. */
  obstacle?: (key: string) => string | undefined
}

export interface FileListProps {
  files: readonly FileRow[]
  /** Of which the listed files may be the first. */
  total: number
  /**
   * Must be made from the same files and view as are given here; the caller also steps through its
   * order with the keyboard, so both follow one sequence.
   */
  listed: ListRows
  view: ListViewHandle
  /** The key of the one whose text is shown. */
  selected: string | undefined
  open: (key: string) => void
  selection?: FileSelection | undefined
  /** Takes a file's changes back, after a question. */
  discard?: ((file: FileRow) => void) | undefined
}

/** A list that is seen at a glance needs no filter. */
const GLANCE = 12

/**
 * The default has no view, which is why the rows reach for it with a question mark.
 */
const RowContext = createContext<Pick<FileListProps, 'selected' | 'open' | 'selection' | 'discard'> & { view?: ListViewHandle }>({ selected: undefined, open: () => {} })

export function FileList({ files, total, listed: { rows, matched }, view, selected, open, selection, discard }: FileListProps) {
  const t = useT()
  const { query, tree } = view
  const isFiltered = query.trim() !== ''
  // With a filter the tick-all box reaches just the files that have a row now; without one it
  // takes all files, also those whose folder is closed. Keys that can't be ticked drop out in both
  // cases, and without a selection nothing remains.
  const possible = (isFiltered ? rows.flatMap((row) => (row.kind === 'file' ? [row.file.key] : [])) : files.map(({ key }) => key))
    .filter((key) => selection?.possible.has(key))
  // The length is asked first because every() is true for an empty list. With 2 of 3 possible
  // files ticked this is false, so a click ticks all 3, and the next click clears them.
  const areAllChosen = possible.length > 0 && possible.every((key) => selection?.chosen.has(key))
  // Names the layout that a click leads to, not the one in use.
  const layout = t(tree ? 'changes.list.flat' : 'changes.list.tree')
  return (
    <div className={styles['panel']}>
      <div className={styles['summary']}>
        {selection && (
          <input
            type="checkbox"
            aria-label={selection.label}
            title={selection.label}
            checked={areAllChosen}
            disabled={selection.disabled || possible.length === 0}
            onChange={() => selection.choose(possible, !areAllChosen)}
          />
        )}
        <strong>{t('changes.card.title', { count: total })}</strong>
        <LineSums {...sumLines(files)} />
        <IconButton variant="ghost" label={layout} title={layout} onClick={view.toggleTree}><Icon name={tree ? 'menu' : 'folder'} size={16} /></IconButton>
      </div>
      {(files.length > GLANCE || isFiltered) && (
        <TextField type="search" hideLabel label={t('changes.list.filter')} placeholder={t('changes.list.filter')} className={styles['filter']} value={query} onChange={({ target }) => view.find(target.value)} />
      )}
      {total > files.length && <p className={styles['note']}>{t('changes.list.truncated', { count: grouped(files.length) })}</p>}
      {isFiltered && <p role="status" className={styles['note']}>{matched === 0 ? t('changes.list.noMatch', { query }) : t('changes.list.matched', { count: matched })}</p>}
      <RowContext value={{ selected, open, selection, discard, view }}>
        <VirtualList items={rows} rowKey={({ id }) => id} Row={Row} rowText={rowText} estimate={36} label={t('changes.list.label')} className={styles['list']} />
      </RowContext>
    </div>
  )
}

/**
 * The text that stands for a row in the virtual list. The generated group has a marker instead of
 * a path, so like the "more" row it gives an empty text.
 */
const rowText = (row: ListRow): string => (row.kind === 'file' ? row.file.display : row.kind === 'folder' && row.group !== GENERATED ? row.group : '')

function Row({ item }: { item: ListRow }) {
  if (item.kind === 'file') return <File {...item} />
  return item.kind === 'folder' ? <Folder {...item} /> : <More {...item} />
}

/**
 * The line sums show while the folder is closed; open, its files carry their own. The click passes
 * the wanted state, the opposite of the present one, along with the group.
 */
function Folder({ group, count, open, added, removed }: Extract<ListRow, { kind: 'folder' }>) {
  const t = useT()
  const { view } = useContext(RowContext)
  return (
    <button type="button" aria-expanded={open} className={styles['folder']} onClick={() => view?.toggleFolder(group, !open)}>
      <Icon name="chevronRight" size={14} />
      {group === GENERATED ? <span>{t('changes.list.generated')}</span> : <FilePath path={group} />}
      {group !== GENERATED && <FolderBadge folder={group} />}
      {!open && <LineSums added={added} removed={removed} />}
      <span className={styles['count']}>{grouped(count)}</span>
    </button>
  )
}

/**
 * Stands for the files of a group that aren't listed yet; a click asks the view to show the whole
 * group.
 */
function More({ group, remaining }: Extract<ListRow, { kind: 'more' }>) {
  const t = useT()
  const { view } = useContext(RowContext)
  return <button type="button" className={styles['folder']} onClick={() => view?.showWhole(group)}>{t('changes.card.more', { count: grouped(remaining) })}</button>
}

/**
 * With full set the row shows the whole path; otherwise it shows the name, and the path moves to
 * the tooltip. Ticking, opening and discarding are separate controls side by side, so one doesn't
 * set off another.
 */
function File({ file, nested, full }: Extract<ListRow, { kind: 'file' }>) {
  const t = useT()
  const { selected, open, selection, discard } = useContext(RowContext)
  const { key, display } = file
  // False without a selection as well, though then no box is drawn. Where it is false the box is
  // disabled and its tooltip gives the obstacle, if there is one.
  const isPossible = selection?.possible.has(key) ?? false
  return (
    <div data-selected={key === selected || undefined} data-nested={nested || undefined} className={styles['row']}>
      {selection && (
        <input
          type="checkbox"
          aria-label={t('changes.list.choose', { name: display })}
          title={isPossible ? undefined : selection.obstacle?.(key)}
          checked={isPossible && selection.chosen.has(key)}
          disabled={selection.disabled || !isPossible}
          onChange={({ target }) => selection.choose([key], target.checked)}
        />
      )}
      <button type="button" aria-current={key === selected || undefined} title={full ? undefined : display} onClick={() => open(key)}>
        <FileTag status={file.status} />
        <FilePath path={full ? display : splitPath(display).name} />
        <FileBadges file={file} />
        <FileStat file={file} />
      </button>
      {discard && (
        <IconButton variant="ghost" label={t('changes.discard.file', { name: display })} title={t('changes.discard.fileTitle')} className={styles['discard']} onClick={() => discard(file)}>
          <Icon name="undo" size={14} />
        </IconButton>
      )}
    </div>
  )
}
