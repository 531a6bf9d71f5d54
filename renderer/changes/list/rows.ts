import { compareText } from '../../common/compareText.ts'
import type { FileRow } from '../source/fileRow.ts'
import { splitPath, sumLines } from './names.ts'

/** How a person set up the list. */
export interface ListView {
  readonly query: string
  /** By folder. */
  readonly tree: boolean
  /** Folders that the person opened or closed. */
  readonly folders: ReadonlyMap<string, boolean>
  /** Groups of which all files are listed. */
  readonly whole: ReadonlySet<string>
}

interface GroupRow {
  readonly count: number
  readonly added: number
  readonly removed: number
  readonly open: boolean
}

export type ListRow =
  | { readonly kind: 'file'; readonly id: string; readonly file: FileRow; readonly nested: boolean; readonly full: boolean }
  | ({ readonly kind: 'folder'; readonly id: string; readonly group: string } & GroupRow)
  | { readonly kind: 'more'; readonly id: string; readonly group: string; readonly remaining: number }

export interface ListRows {
  readonly rows: readonly ListRow[]
  /** As the next and the previous file are stepped to, also those in closed folders. */
  readonly order: readonly FileRow[]
  readonly matched: number
}

/** No folder has this name. */
export const GENERATED = '\0generated'

/** Above it folders begin closed. */
const COLLAPSE_OVER = 200
const GROUP_FIRST = 100

/** Makes the rows of a list. Those that show the same as before are the same objects. */
export function createRows(): (files: readonly FileRow[], view: ListView) => ListRows {
  let shown = new Map<string, ListRow>()
  return (files, view) => {
    const { rows, ...rest } = buildRows(files, view)
    const kept = rows.map((row) => {
      const known = shown.get(row.id)
      return known && isSame(known, row) ? known : row
    })
    shown = new Map(kept.map((row) => [row.id, row]))
    return { ...rest, rows: kept }
  }
}

function isSame(one: ListRow, other: ListRow): boolean {
  const fields = new Map(Object.entries(one))
  return Object.entries(other).every(([name, value]) => fields.get(name) === value)
}

export function buildRows(files: readonly FileRow[], { query, tree, folders, whole }: ListView): ListRows {
  const wanted = query.trim().toLowerCase()
  const matching = (wanted === '' ? files : files.filter(({ display }) => display.toLowerCase().includes(wanted)))
    .toSorted((one, other) => compareText(one.display, other.display))
  const groups = Map.groupBy(matching, ({ display, generated }) => (generated ? GENERATED : tree ? splitPath(display).folder : ''))
  const rows: ListRow[] = []
  const order: FileRow[] = []
  // Files of the folder itself come first, what programs wrote comes last.
  const places = [...groups.keys()].sort((one, other) => Number(one === GENERATED) - Number(other === GENERATED) || compareText(one, other))
  for (const group of places) {
    const members = groups.get(group) ?? []
    const isOpen = group === '' || wanted !== '' || (folders.get(group) ?? (group !== GENERATED && files.length <= COLLAPSE_OVER))
    if (group !== '') rows.push({ kind: 'folder', id: `d:${group}`, group, count: members.length, ...sumLines(members), open: isOpen })
    if (isOpen || group !== GENERATED) order.push(...members)
    if (!isOpen) continue
    const listed = group === '' || whole.has(group) ? members : members.slice(0, GROUP_FIRST)
    rows.push(...listed.map((file): ListRow => ({ kind: 'file', id: `f:${file.key}`, file, nested: group !== '', full: group === '' || group === GENERATED })))
    if (members.length > listed.length) rows.push({ kind: 'more', id: `m:${group}`, group, remaining: members.length - listed.length })
  }
  return { rows, order, matched: matching.length }
}
