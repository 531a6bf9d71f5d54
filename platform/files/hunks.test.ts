/*
 * Splits two texts into lines, passes them through diffLines and hunksOf, and compares the joined
 * headers and lines.
 */
import { expect, test } from 'vitest'

import { hunksOf } from './hunks.ts'
import { diffLines } from './lineDiff.ts'

/**
 * Lines keep their ends, so `a` and `a\n` count as different; an empty text matches nothing and
 * becomes no lines.
 */
const hunks = (older: string, newer: string) => {
  const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? []
  const [before, after] = [linesOf(older), linesOf(newer)]
  return hunksOf(before, after, diffLines(before, after)).map(({ header, lines }) => [header, ...lines].join('\n'))
}
const numbers = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}\n`).join('')

test('near changes stand together, far ones apart, each with the lines around it', () => {
  const text = numbers(30)
  // The gap from 5 to 8 is two unchanged lines, within twice the context of three, so they share a
  // hunk; 25 is seventeen lines further on.
  expect(hunks(text, text.replace('5\n', 'five\n').replace('\n8\n', '\n').replace('\n25\n', '\n25\nmore\n'))).toEqual([
    '@@ -2,10 +2,9 @@\n 2\n 3\n 4\n-5\n+five\n 6\n 7\n-8\n 9\n 10\n 11',
    '@@ -23,6 +22,7 @@\n 23\n 24\n 25\n+more\n 26\n 27\n 28',
  ])
})

test('a new file, a removed one, and a last line without an end', () => {
  expect(hunks('', 'a\n')).toEqual(['@@ -0,0 +1,1 @@\n+a'])
  expect(hunks('a\n', '')).toEqual(['@@ -1,1 +0,0 @@\n-a'])
  expect(hunks('a', 'a\n')).toEqual(['@@ -1,1 +1,1 @@\n-a\n\\ No newline at end of file\n+a'])
})
