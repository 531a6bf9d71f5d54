import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import { Database } from '../base/database.ts'
import { migrate, refuseNewer } from './migrate.ts'
import type { Migration } from './migration.ts'

const first: Migration = { number: 1, name: 'first', sql: 'CREATE TABLE notes (text TEXT); CREATE INDEX notes_text ON notes (text)' }
const second: Migration = { number: 2, name: 'second', sql: 'ALTER TABLE notes ADD COLUMN at TEXT' }
const broken: Migration = { number: 3, name: 'broken', sql: 'CREATE TABLE half (id TEXT); SELECT * FROM nowhere' }

let file: string
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'store-'))
  file = join(folder, 'test.db')
  return () => rmSync(folder, { recursive: true })
})

function update(migrations: readonly Migration[], then: (database: Database) => void = () => {}): void {
  const database = new Database(file)
  try {
    database.execute('PRAGMA journal_mode = WAL')
    migrate(database, file, migrations)
    then(database)
  } finally {
    database.close()
  }
}

test('an older database takes the missing steps, also those of a lower range', () => {
  update([second, first].slice(1), (database) => database.run("INSERT INTO notes VALUES ('old')"))
  update([second, first], (database) => expect(database.all('SELECT * FROM notes')).toEqual([{ text: 'old', at: null }]))
  expect(existsSync(`${file}.before-update`)).toBe(false)
})

test('a step that fails is undone whole and the copy of the old state stays', () => {
  update([first], (database) => database.run("INSERT INTO notes VALUES ('old')"))
  for (const attempt of [1, 2]) {
    expect(() => update([first, second, broken]), `attempt ${attempt}`).toThrow('nowhere')
    const copy = new Database(`${file}.before-update`)
    expect(copy.all('SELECT * FROM notes')).toEqual([{ text: 'old' }])
    copy.close()
  }
  update([first, second], (database) => expect(database.get("SELECT 1 FROM sqlite_schema WHERE name = 'half'")).toBeUndefined())
  expect(existsSync(`${file}.before-update`)).toBe(false)
})

test('a newer database is refused and left as it was', () => {
  update([first, second])
  const before = readFileSync(file)
  expect(() => refuseNewer(file, [first])).toThrow('database_newer_than_app')
  expect(readFileSync(file).equals(before)).toBe(true)
  expect(() => refuseNewer(file, [first, second])).not.toThrow()
})
