/*
 * Checks the numbering of a hunk's lines and the marks on replaced ones, both through parseHunk.
 */
import { expect, test } from 'vitest'

import { parseHunk } from './parseHunk.ts'

/**
 * Gives the marked piece of each line, or undefined where nothing is marked.
 */
const marks = (...lines: string[]) => parseHunk({ oldStart: 1, newStart: 1, lines }).map(({ text, mark }) => mark && text.slice(...mark))

test('lines are numbered in both versions, remarks in none', () => {
  const lines = parseHunk({ oldStart: 4, newStart: 0, lines: [' a', '-b', '\\ No newline at end of file', '+c', ''] })
  expect(lines.map(({ kind, old, new: newer }) => [kind, old, newer])).toEqual([
    ['ctx', 4, 0], ['del', 5, null], ['meta', null, null], ['add', null, 1], ['ctx', 6, 2],
  ])
})

// In the case with nothing in common, just the first and last of 10 characters agree: 2 is below
// 0.3 × 10 = 3, so neither line is marked.
test.each<[string, string[], (string | undefined)[]]>([
  ['one letter', ['-let a = 1 + 2', '+let a = 3 + 2'], ['1', '3']],
  ['an addition at the end', ['-const a', '+const a = 1'], [undefined, ' = 1']],
  ['lines with nothing in common', ['-0123456789', '+0bcdefghi9'], [undefined, undefined]],
  ['a character of two units', ['-it is 😀 here', '+it is 😁 here'], ['😀', '😁']],
  ['more lines than before', ['-one 1', '+one 2', '+two 1'], ['1', '2', undefined]],
  ['lines apart', ['-one 1', ' x', '+one 2'], [undefined, undefined, undefined]],
])('what is marked of %s', (_, lines, expected) => {
  expect(marks(...lines)).toEqual(expected)
})
