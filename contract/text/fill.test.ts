/*
 * Pins down where blanks go: only on a side where a Han character meets an ASCII letter or digit.
 */
import { expect, test } from 'vitest'

import { spaced } from './fill.ts'

test.each([
  ['Codex', '让', '完', ' Codex '],
  ['小明', '让', '完', '小明'],
  ['Codex', ' ', undefined, 'Codex'],
  ['é', '让', '完', 'é'],
  ['3', '「', '」', '3'],
  ['', '让', '完', ''],
])('%j between %j and %j', (value, before, after, expected) => {
  expect(spaced(value, before, after)).toBe(expected)
})
