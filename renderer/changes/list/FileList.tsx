import { createContext, useContext, useState } from 'react'

import type { TurnFile } from '#contract/changes/turn.ts'

import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import { VirtualList } from '../../kit/VirtualList.tsx'
import { grouped } from '../../wording/amounts.ts'
import styles from './FileList.module.css'
import { FilePath, FileStat, FileTag, LineSums } from './FileParts.tsx'
import { sumLines } from './names.ts'

/** Files may be ticked, to do something with all of them. */
export interface FileSelection {
  chosen: ReadonlySet<string>
  possible: ReadonlySet<string>
  disabled: boolean
  choose: (paths: readonly string[], isChosen: boolean) => void
  /** Why a file can't be ticked. */
  obstacle: (path: string) => string | undefined
}

export interface FileListProps {
  files: readonly TurnFile[]
  total: number
  /** The path of the one whose text is shown. */
  selected: string | undefined
  open: (path: string) => void
  selection?: FileSelection | undefined
}

/** A list that is seen at a glance needs no filter. */
const GLANCE = 12

const RowContext = createContext<Pick<FileListProps, 'selected' | 'open' | 'selection'>>({ selected: undefined, open: () => {} })

export function FileList({ files, total, selected, open, selection }: FileListProps) {
  const t = useT()
  const [query, setQuery] = useState('')
  const wanted = query.trim().toLowerCase()
  const shown = wanted === '' ? files : files.filter(({ displayPath }) => displayPath.toLowerCase().includes(wanted))
  const possible = shown.filter(({ path }) => selection?.possible.has(path)).map(({ path }) => path)
  const areAllChosen = possible.length > 0 && possible.every((path) => selection?.chosen.has(path))
  return (
    <div className={styles['panel']}>
      <div className={styles['summary']}>
        {selection && (
          <input
            type="checkbox"
            aria-label={t('changes.list.all')}
            title={t('changes.list.all')}
            checked={areAllChosen}
            disabled={selection.disabled || possible.length === 0}
            onChange={() => selection.choose(possible, !areAllChosen)}
          />
        )}
        <strong>{t('changes.card.title', { count: total })}</strong>
        <LineSums {...sumLines(files)} />
      </div>
      {files.length > GLANCE && (
        <TextField type="search" hideLabel label={t('changes.list.filter')} placeholder={t('changes.list.filter')} className={styles['filter']} value={query} onChange={({ target }) => setQuery(target.value)} />
      )}
      {total > files.length && <p className={styles['note']}>{t('changes.list.truncated', { count: grouped(files.length) })}</p>}
      {shown.length === 0 && <p role="status" className={styles['note']}>{t('changes.list.noMatch', { query })}</p>}
      <RowContext value={{ selected, open, selection }}>
        <VirtualList items={shown} rowKey={({ path }) => path} Row={Row} rowText={({ displayPath }) => displayPath} estimate={36} label={t('changes.list.label')} className={styles['list']} />
      </RowContext>
    </div>
  )
}

function Row({ item: file }: { item: TurnFile }) {
  const t = useT()
  const { selected, open, selection } = useContext(RowContext)
  const { path, displayPath } = file
  const isPossible = selection?.possible.has(path) ?? false
  return (
    <div data-selected={path === selected || undefined} className={styles['row']}>
      {selection && (
        <input
          type="checkbox"
          aria-label={t('changes.list.choose', { name: displayPath })}
          title={isPossible ? undefined : selection.obstacle(path)}
          checked={isPossible && selection.chosen.has(path)}
          disabled={selection.disabled || !isPossible}
          onChange={({ target }) => selection.choose([path], target.checked)}
        />
      )}
      <button type="button" aria-current={path === selected || undefined} onClick={() => open(path)}>
        <FileTag kind={file.kind} />
        <FilePath path={displayPath} />
        <FileStat file={file} />
      </button>
    </div>
  )
}
