/*
 * Runs the real store on a temporary folder to check that a database which can't be read is
 * refused and left as it is until a request file asks for its replacement. The steps of the test
 * build on each other: damage, two refusals, a start from the safety copy, then an empty start.
 */
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import { DATABASE_REPLACEMENT_FILE, DATABASE_SAFETY_COPY, type DatabaseReplacement } from '#contract/wire/databaseFiles.ts'

import { databaseFile } from './base/databaseFile.ts'
import { openStore } from './store.ts'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'store-'))
  file = databaseFile(folder)
  return () => rmSync(folder, { recursive: true })
})

const ask = (replacement: DatabaseReplacement): void => writeFileSync(join(folder, DATABASE_REPLACEMENT_FILE), replacement)

/** The names of the Bots, and of one that is added. */
function open(added?: string): string[] {
  const store = openStore(folder, (text) => text)
  try {
    if (added) store.database.run(`INSERT INTO bots (id, name, avatar_shape, avatar_color, avatar_eyes, thinking_level, system_prompt, created_at, updated_at)
      VALUES (?1, ?1, '', '', '', 'off', '', '', '')`, added)
    return store.database.all<{ name: string }>('SELECT name FROM bots').map(({ name }) => name)
  } finally {
    store.close()
  }
}

// Both kinds of damage keep the file's length. The second keeps the first 100 bytes, fills the
// next 3,996 with sevens, and goes on with the old content at byte 4,096.
test.each([
  ['no database at all', (whole: Buffer) => Buffer.from('x'.repeat(whole.length))],
  ['a hole in the schema', (whole: Buffer) => Buffer.concat([whole.subarray(0, 100), Buffer.alloc(3_996, 7), whole.subarray(4_096)])],
])('%s has a reason of its own, and is put aside only when the person asks for it', (_, damage) => {
  open('Ann')
  copyFileSync(file, join(folder, DATABASE_SAFETY_COPY))
  const damaged = damage(readFileSync(file))
  writeFileSync(file, damaged)
  expect(() => open()).toThrow('database_unreadable')
  expect(() => open()).toThrow('database_unreadable')
  expect(readFileSync(file).equals(damaged)).toBe(true)

  ask('copy')
  expect(open('Bob')).toEqual(['Ann', 'Bob'])
  expect(open()).toEqual(['Ann', 'Bob'])
  // Written anew so that the next request has a copy to deal with: 'empty' renames it to
  // `.before-update` instead of restoring it.
  writeFileSync(join(folder, DATABASE_SAFETY_COPY), 'older')
  ask('empty')
  expect(open()).toEqual([])
  expect(readdirSync(folder).filter((name) => /^veskbot-.*\.before-update$/.test(name))).toHaveLength(1)
  // The names carry the time of each request in ISO form, so sorting them puts the damaged
  // database, set aside first, at index 0.
  const aside = readdirSync(folder).filter((name) => /^veskbot-.*\.db$/.test(name)).sort()
  expect(aside).toHaveLength(2)
  expect(readFileSync(join(folder, aside[0] ?? '')).equals(damaged)).toBe(true)
})
