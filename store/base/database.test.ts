/*
 * Checks what `Database` keeps and undoes when transactions nest, fail or are ended by SQLite, on
 * an in-memory database that is new for each test. The unique column provokes errors, and `values`
 * shows what was kept.
 */
import { beforeEach, expect, test } from 'vitest'

import { Database } from './database.ts'

let database: Database
const values = (): unknown[] => database.all<{ value: number }>('SELECT value FROM entries ORDER BY value').map((row) => row.value)
const insert = (value: number): number => database.run('INSERT INTO entries VALUES (?)', value)
const fail = (): never => {
  throw new Error('failed')
}

beforeEach(() => {
  database = new Database(':memory:')
  database.execute('CREATE TABLE entries (value INTEGER UNIQUE)')
  // Vitest runs the returned function after each test.
  return () => database.close()
})

test('a failed nested write is undone alone', () => {
  database.transaction(() => {
    insert(1)
    // Array items are evaluated in order, so 2 is written before the failure. The error is caught
    // inside the outer operation, which would otherwise be undone too.
    expect(() => database.transaction(() => [insert(2), fail()])).toThrow('failed')
    database.transaction(() => insert(3))
  })
  expect(values()).toEqual([1, 3])
})

test('a failed outer write undoes everything in it', () => {
  expect(() => database.transaction(() => [database.transaction(() => insert(1)), fail()])).toThrow('failed')
  expect(values()).toEqual([])
})

test('a write works inside a read and after a failed read', () => {
  expect(() => database.readTransaction(fail)).toThrow('failed')
  // The inner write becomes a savepoint in the read's transaction, and is kept by its commit.
  database.readTransaction(() => database.transaction(() => insert(1)))
  expect(values()).toEqual([1])
})

test('a commit that fails leaves no dead transaction behind', () => {
  // A deferred key is checked only at the commit, so the operation succeeds and `COMMIT` itself
  // throws with the transaction still open.
  database.execute('PRAGMA foreign_keys = ON; CREATE TABLE children (parent REFERENCES entries (value) DEFERRABLE INITIALLY DEFERRED)')
  expect(() => database.transaction(() => database.run('INSERT INTO children VALUES (9)'))).toThrow('FOREIGN KEY')
  database.transaction(() => insert(1))
  expect(values()).toEqual([1])
  expect(database.all('SELECT * FROM children')).toEqual([])
})

test('the first error is kept when SQLite has ended the transaction by itself', () => {
  expect(() =>
    database.transaction(() => {
      insert(1)
      // This ends the outer transaction as well, so a rollback to the savepoint would fail and
      // hide the first error.
      database.transaction(() => database.execute('INSERT OR ROLLBACK INTO entries VALUES (1)'))
    }),
  ).toThrow('UNIQUE')
  expect(values()).toEqual([])
})

test('nothing is written singly once SQLite has ended the transaction by itself', () => {
  expect(() =>
    database.transaction(() => {
      insert(1)
      expect(() => database.transaction(() => database.execute('INSERT OR ROLLBACK INTO entries VALUES (1)'))).toThrow('UNIQUE')
      // Without a transaction this would be committed on its own, so it is refused although the
      // earlier error was caught.
      insert(2)
    }),
  ).toThrow('transaction_lost')
  expect(values()).toEqual([])
  insert(3)
  expect(values()).toEqual([3])
})

test('a promise is no transaction', () => {
  // @ts-expect-error Its writes would follow the commit.
  const write = (): unknown => database.transaction(async () => insert(1))
  // The type checker does the testing here; `write` is never called.
  expect(write).toBeTypeOf('function')
})

test('what follows a commit happens only for writes that were kept', () => {
  const done: string[] = []
  database.transaction(() => {
    database.afterCommit(() => done.push('kept'))
    expect(() => database.transaction(() => [database.afterCommit(() => done.push('undone')), fail()])).toThrow('failed')
    // Even an action that will be kept waits for the outermost commit.
    expect(done).toEqual([])
  })
  expect(() => database.transaction(() => [database.afterCommit(() => done.push('lost')), fail()])).toThrow('failed')
  database.afterCommit(() => done.push('at once'))
  expect(done).toEqual(['kept', 'at once'])
})
