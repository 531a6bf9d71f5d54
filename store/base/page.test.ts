/*
 * Runs `readPage` against a real in-memory SQLite table of six notes, made anew for each test.
 * Three of the notes share one time, so the order among them rests on the id alone. The helper
 * `page` turns small numbers into ids and back, which lets each test state its expected order as a
 * list of numbers.
 */
import { beforeEach, expect, test } from 'vitest'

import { Database } from './database.ts'
import { type Filter, readPage } from './page.ts'

/**
 * Padding to twelve digits makes the text order of the ids equal the order of their numbers.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

let database: Database
beforeEach(() => {
  database = new Database(':memory:')
  database.execute('CREATE TABLE notes (id TEXT PRIMARY KEY, owner TEXT, state TEXT, at TEXT)')
  const add = (number: number, owner: string | null, state: string, at: string): void =>
    void database.run('INSERT INTO notes VALUES (?, ?, ?, ?)', id(number), owner, state, at)
  add(1, 'a', 'open', '2026-01-01')
  add(2, 'a', 'open', '2026-01-02')
  add(3, 'a', 'done', '2026-01-02')
  add(4, 'a', 'open', '2026-01-02')
  add(5, 'b', 'open', '2026-01-03')
  add(6, null, 'open', '2026-01-04')
  // Vitest runs a function returned from `beforeEach` as the clean-up after the test.
  return () => database.close()
})

function page(filters: Filter[], before?: number, limit?: number, cursorFilters = filters): number[] {
  const query = { table: 'notes', columns: 'id', timeColumn: 'at', filters, cursorFilters }
  const rows = readPage<{ id: string }>(database, { ...query, page: { before: before ? id(before) : undefined, limit } })
  return rows.map((row) => Number(row.id.slice(-12)))
}

test('pages go on where the last one ended, also among equal times', () => {
  expect(page([['owner', 'a']], undefined, 2)).toEqual([4, 3])
  // Notes 2, 3 and 4 share a time, so after 3 only the lower id 2 is left of them, then the older
  // 1.
  expect(page([['owner', 'a']], 3, 2)).toEqual([2, 1])
  expect(page([['owner', null]])).toEqual([6])
  expect(page([])).toEqual([6, 5, 4, 3, 2, 1])
})

test('a cursor outside its scope ends the list; one that only left the filters does not', () => {
  const open: Filter[] = [['owner', 'a'], ['state', 'open']]
  expect(page(open, 9)).toEqual([])
  // Note 5 exists but belongs to "b", so it is no cursor for the notes of "a".
  expect(page(open, 5)).toEqual([])
  expect(page(open, 3)).toEqual([])
  // Note 3 is done and fails `open`, yet still passes the looser cursor filter on the owner.
  expect(page(open, 3, undefined, [['owner', 'a']])).toEqual([2, 1])
})

test('limits outside 1 to 200 are refused', () => {
  for (const limit of [0, 201]) expect(() => page([], undefined, limit)).toThrow('limit')
})
