/*
 * Checks that a selection holds no folder twice across its three roles, and that its lists keep to
 * their limits.
 */
import { expect, it } from 'vitest'

import { FolderSelectionSchema } from './folders.ts'

/**
 * One more than the 32 read-only folders allowed: ids.slice(1) just fits and leaves out a, while
 * the whole list is refused.
 */
const ids = Array.from({ length: 33 }, () => crypto.randomUUID())
const [a, b] = ids

it.each([
  [{ primary: 'home', readonly: [] }, undefined],
  [{ primary: a, readonly: ids.slice(1), writable: [] }, undefined],
  [{ primary: a, readonly: [a] }, 'Duplicate folder in selection'],
  [{ primary: 'home', readonly: [a, a] }, 'Duplicate folder in selection'],
  [{ primary: 'home', readonly: [b], writable: [b] }, 'Duplicate folder in selection'],
  [{ primary: a, readonly: [], writable: [a] }, 'Duplicate folder in selection'],
])('a selection names each folder once: %#', (selection, message) => {
  // An accepted selection has no error, so its message is undefined.
  expect(FolderSelectionSchema.safeParse(selection).error?.issues[0]?.message).toBe(message)
})

it('has room for a number of folders', () => {
  expect(FolderSelectionSchema.safeParse({ primary: 'home', readonly: ids }).success).toBe(false)
  expect(FolderSelectionSchema.safeParse({ primary: 'home', readonly: [], writable: ids.slice(0, 5) }).success).toBe(false)
})
