/*
 * Checks how files and a view become list rows: their order, closed folders, search, the cut in a
 * large folder, and the reuse of row objects. The tests share four files and one view, and vary a
 * copy where they need another case.
 */
import { expect, it } from 'vitest'

import type { FileRow } from '../source/fileRow.ts'
import { buildRows, createRows, GENERATED, type ListView } from './rows.ts'

const view: ListView = { query: '', tree: true, folders: new Map(), whole: new Set() }
/**
 * A name that ends in .lock stands for a file that a program wrote, so yarn.lock lands in the
 * closed last group.
 */
const file = (display: string): FileRow => (
  { key: display, display, status: 'modified', added: 2, removed: 1, binary: false, generated: display.endsWith('.lock') }
)
const files = ['src/pages/home.ts', 'src/main.ts', 'yarn.lock', 'README.md'].map(file)
const idsOf = (change: Partial<ListView>): string[] => buildRows(files, { ...view, ...change }).rows.map(({ id }) => id)

it('lists files by folder, those of programs last and closed, and steps through those in closed folders', () => {
  expect(idsOf({})).toEqual(['f:README.md', 'd:src/', 'f:src/main.ts', 'd:src/pages/', 'f:src/pages/home.ts', `d:${GENERATED}`])
  expect(idsOf({ tree: false })).toEqual(['f:README.md', 'f:src/main.ts', 'f:src/pages/home.ts', `d:${GENERATED}`])
  const closed = { ...view, folders: new Map([['src/', false]]) }
  // The closed src/ still gives its file to the steps, while yarn.lock is left out because its
  // group is closed.
  expect(buildRows(files, closed).order.map(({ key }) => key)).toEqual(['README.md', 'src/main.ts', 'src/pages/home.ts'])
  expect(idsOf({ ...closed, query: ' MAIN ' })).toEqual(['d:src/', 'f:src/main.ts'])
  expect(idsOf({ ...closed, query: 'nothing' })).toEqual([])
})

it('begins with closed folders when there are very many files, and lists a large folder in part', () => {
  const many = Array.from({ length: 5000 }, (_, index) => file(`src/page${String(index).padStart(4, '0')}.ts`))
  expect(buildRows(many, view).rows).toHaveLength(1)
  const opened = { ...view, folders: new Map([['src/', true]]) }
  // The first 100 of 5000 are listed, which leaves 4900.
  expect(buildRows(many, opened).rows.at(-1)).toMatchObject({ kind: 'more', remaining: 4900 })
  expect(buildRows(many, { ...opened, whole: new Set(['src/']) }).rows).toHaveLength(5001)
})

it('keeps the rows that show the same, so that only a changed file is drawn anew', () => {
  const rows = createRows()
  const before = rows(files, view).rows
  const after = rows(files.map((each) => (each.key === 'src/main.ts' ? { ...each, added: 3 } : each)), view).rows
  // The folder row changes too, because its added sum goes from 2 to 3.
  expect(after.filter((row, index) => row !== before[index]).map(({ id }) => id)).toEqual(['d:src/', 'f:src/main.ts'])
})
