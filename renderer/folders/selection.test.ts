/*
 * Covers the functions that move a folder between primary, read-only and writable. The table
 * checks each result against the expected selection and the contract's schema, and the last test
 * covers repeated ids, full lists and home.
 */
import { expect, test } from 'vitest'

import { FolderSelectionSchema } from '#contract/topics/folders.ts'

import { without, withPrimary, withReadonly, withWritable } from './selection.ts'

const ids = Array.from({ length: 40 }, () => crypto.randomUUID())
/**
 * The empty defaults satisfy the type checker; with 40 ids made, they are never used.
 */
const [a = '', b = '', c = '', d = ''] = ids
const set = { primary: a, readonly: [b], writable: [c] }
/**
 * Holds 32 read-only and 4 writable folders, with ids 5 to 7 left out so that `ids[6]` is a
 * newcomer to both lists.
 */
const full = { primary: a, readonly: ids.slice(8), writable: ids.slice(1, 5) }

test.each([
  ['the main folder becomes read-only', withReadonly(set, a), { primary: 'home', readonly: [b, a], writable: [c] }],
  ['one that can be changed becomes read-only', withReadonly(set, c), { primary: a, readonly: [b, c], writable: [] }],
  ['a read-only one can be changed', withWritable(set, b), { primary: a, readonly: [], writable: [c, b] }],
  ['a list is begun where there is none', withWritable({ primary: a, readonly: [] }, b), { primary: a, readonly: [], writable: [b] }],
  ['a read-only one changes places with the main one', withPrimary(set, b), { primary: b, readonly: [a], writable: [c] }],
  ['a new main one replaces the former', withPrimary(set, d), { primary: d, readonly: [b], writable: [c] }],
  ['home is not kept', withPrimary({ primary: 'home', readonly: [b] }, b), { primary: b, readonly: [] }],
  ['home takes the place of a main one that goes', without(set, a), { primary: 'home', readonly: [b], writable: [c] }],
])('%s', (_, changed, expected) => {
  expect(changed).toEqual(expected)
  // A moved folder must not leave behind a selection that the contract refuses.
  expect(FolderSelectionSchema.safeParse(changed).success).toBe(true)
})

test('what is there already changes nothing, and a full list takes no more', () => {
  expect([withReadonly(set, b), withWritable(set, a), withWritable(set, 'home'), withWritable(set, c)]).toEqual([set, set, set, set])
  // `ids[8]` is already read-only and is found before the length is checked, so even a full list
  // returns the selection; the newcomer gets undefined.
  expect([withReadonly(full, ids[8] ?? ''), withReadonly(full, ids[6] ?? ''), withWritable(full, ids[6] ?? '')]).toEqual([full, undefined, undefined])
  expect(withReadonly(set, 'home')).toBeUndefined()
})
