/*
 * Tests the limits of memory texts and notes. An emoji takes two UTF-16 units but counts as one
 * character, so 8000 of them just fit.
 */
import { expect, it } from 'vitest'

import { MemoryNoteSchema, MemoryTextSchema } from './memory.ts'

it.each([
  [MemoryTextSchema, '😀'.repeat(8000), true],
  [MemoryTextSchema, 'a'.repeat(8001), false],
  [MemoryTextSchema, ' ', false],
  [MemoryTextSchema, 'a\0', false],
  [MemoryNoteSchema, '', true],
  [MemoryNoteSchema, '😀'.repeat(300), true],
  [MemoryNoteSchema, 'a'.repeat(301), false],
])('memories have the same room in every script: %#', (schema, text, fits) => {
  expect(schema.safeParse(text).success).toBe(fits)
})
