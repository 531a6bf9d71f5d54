/*
 * Runs migrate and refuseNewer against real database files in a temporary folder, then checks the
 * digests of the program's own steps. Each test calls update several times on the same file, which
 * stands for successive starts of the program with different lists of steps. Between those calls
 * the tests look at the rows and at whether the safety copy lies beside the database.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import { DATABASE_SAFETY_COPY } from '#contract/wire/databaseFiles.ts'

import { Database } from '../base/database.ts'
import { migrations } from './index.ts'
import { migrate, refuseNewer } from './migrate.ts'
import type { SchemaStep } from './migration.ts'

const first: SchemaStep = { number: 1, name: 'first', sql: 'CREATE TABLE notes (text TEXT); CREATE INDEX notes_text ON notes (text)' }
const second: SchemaStep = { number: 2, name: 'second', sql: 'ALTER TABLE notes ADD COLUMN at TEXT' }
/**
 * Creates a table before it fails, so that a test can see whether the whole step was undone.
 */
const broken: SchemaStep = { number: 3, name: 'broken', sql: 'CREATE TABLE half (id TEXT); SELECT * FROM nowhere' }

let file: string
let copy: string
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'store-'))
  file = join(folder, 'test.db')
  copy = join(folder, DATABASE_SAFETY_COPY)
  // Vitest runs the function returned here after each test.
  return () => rmSync(folder, { recursive: true })
})

/**
 * then works on the migrated database over the same connection. The connection is closed even when
 * migrate throws, so the next call opens the file anew.
 */
function update(migrations: readonly SchemaStep[], then: (database: Database) => void = () => {}): void {
  const database = new Database(file)
  try {
    // In this mode recent rows can lie in the log beside the file, which is why migrate empties
    // the log before it copies.
    database.execute('PRAGMA journal_mode = WAL')
    migrate(database, file, migrations)
    then(database)
  } finally {
    database.close()
  }
}

test('an older database takes the missing steps, also those of a lower range', () => {
  // The slice leaves only the first step, so the table still has one column.
  update([second, first].slice(1), (database) => database.run("INSERT INTO notes VALUES ('old')"))
  // The steps are handed over in the wrong order; migrate skips number 1 as applied and runs
  // number 2.
  update([second, first], (database) => expect(database.all('SELECT * FROM notes')).toEqual([{ text: 'old', at: null }]))
  expect(existsSync(copy)).toBe(false)
})

test('a step that fails is undone whole and the copy of the old state stays', () => {
  update([first], (database) => database.run("INSERT INTO notes VALUES ('old')"))
  // The first attempt copies the database, applies step 2 and fails at step 3. The second finds
  // only step 3 pending and must keep the existing copy, which therefore still lacks the column
  // at.
  for (const attempt of [1, 2]) {
    expect(() => update([first, second, broken]), `attempt ${attempt}`).toThrow('nowhere')
    const old = new Database(copy)
    expect(old.all('SELECT * FROM notes')).toEqual([{ text: 'old' }])
    old.close()
  }
  // Nothing is pending now, and migrate still removes the copy that the failed attempts left.
  update([first, second], (database) => expect(database.get("SELECT 1 FROM sqlite_schema WHERE name = 'half'")).toBeUndefined())
  expect(existsSync(copy)).toBe(false)
})

test('a step may rebuild a table without losing what refers to its rows, and may leave nothing that refers to none', () => {
  const parents: SchemaStep = {
    number: 1,
    name: 'parents',
    sql: `CREATE TABLE parents (id TEXT PRIMARY KEY);
      CREATE TABLE children (parent TEXT NOT NULL REFERENCES parents (id) ON DELETE CASCADE)`,
  }
  // rows decides which parents survive the rebuild.
  const rebuilt = (rows: string): SchemaStep => ({
    number: 2,
    name: 'rebuilt',
    sql: `CREATE TABLE parents_new (id TEXT PRIMARY KEY, name TEXT);
      INSERT INTO parents_new (id) ${rows};
      DROP TABLE parents;
      ALTER TABLE parents_new RENAME TO parents`,
  })
  update([parents], (database) => database.execute("INSERT INTO parents VALUES ('a'); INSERT INTO children VALUES ('a')"))
  // No parent is carried over, so child 'a' refers to nothing. The step is rolled back, and the
  // next update starts from the old tables.
  expect(() => update([parents, rebuilt('SELECT id FROM parents WHERE false')])).toThrow('migration_breaks_references')
  update([parents, rebuilt('SELECT id FROM parents')], (database) => {
    expect(database.all('SELECT parent FROM children')).toEqual([{ parent: 'a' }])
    // Shows that foreign keys are enforced again after migrate: there is no parent 'b'.
    expect(() => database.run("INSERT INTO children VALUES ('b')")).toThrow('FOREIGN KEY')
  })
})

test('a newer database is refused and left as it was', () => {
  update([first, second])
  const before = readFileSync(file)
  expect(() => refuseNewer(file, [first])).toThrow('database_newer_than_app')
  expect(readFileSync(file).equals(before)).toBe(true)
  expect(() => refuseNewer(file, [first, second])).not.toThrow()
})

test('a step that people may have run is as it was', () => {
  // The digest covers the whole text, so even a changed space or SQL comment in a step fails this
  // test.
  const digestOf = (sql: string): string => createHash('sha256').update(sql).digest('hex').slice(0, 16)
  expect(migrations.map(({ name, digest }) => [name, digest])).toEqual(migrations.map(({ name, sql }) => [name, digestOf(sql)]))
  // migrate knows an applied step by its number alone, so a second step under a number already
  // used would be skipped wherever the first has run.
  expect(new Set(migrations.map(({ number }) => number)).size).toBe(migrations.length)
})
