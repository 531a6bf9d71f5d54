/*
 * Checks diffLines on single characters standing in for lines, and on texts too different for its
 * search.
 */
import { expect, test } from 'vitest'

import { diffLines } from './lineDiff.ts'

test.each([
  ['', '', ''],
  ['abc', 'abc', ''],
  ['', 'ab', '0-0:0-2'],
  ['abc', 'ac', '1-2:1-1'],
  ['abcabba', 'cbabac', undefined],
  ['axbxc', 'aybyc', '1-2:1-2 3-4:3-4'],
])('from %j to %j', (older, newer, expected) => {
  const changes = diffLines(older.split(''), newer.split(''))
  // Where several equally short answers exist, the row gives undefined and only the replay below
  // decides.
  if (expected !== undefined) expect(changes.map(({ start, end, newStart, newEnd }) => `${start}-${end}:${newStart}-${newEnd}`).join(' ')).toBe(expected)
  let result = ''
  let at = 0
  for (const { start, end, newStart, newEnd } of changes) {
    result += older.slice(at, start) + newer.slice(newStart, newEnd)
    at = end
  }
  expect(result + older.slice(at)).toBe(newer)
})

test('texts with nothing in common are one change', () => {
  const lines = (name: string) => Array.from({ length: 9000 }, (_, index) => `${name}${index}`)
  // Replacing them line by line takes 18000 edits, beyond MAX_EDITS, so the search gives up and
  // the whole range comes back.
  expect(diffLines(lines('a'), lines('b'))).toEqual([{ start: 0, end: 9000, newStart: 0, newEnd: 9000 }])
})
