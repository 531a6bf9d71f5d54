/*
 * Diffs two texts into hunks and lets takeBack undo one hunk per round, which must leave exactly
 * one hunk fewer until the older text is back.
 */
import { expect, it } from 'vitest'

import { hunksOf } from './hunks.ts'
import { diffLines } from './lineDiff.ts'
import { takeBack } from './takeBack.ts'

const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? []
const many = (count: number): string => Array.from({ length: count }, (_, index) => `${index}\r\n`).join('')

it.each([
  ['a\nb\nc', 'a\nX\nc'],
  ['a\nb', 'a\nb\n'],
  ['a\nb\n', 'a\nb'],
  ['a\n', ''],
  ['', 'a\n\nb'],
  ['\\ odd\n+1\n', '\\ odd\n-1\n'],
  [many(30), many(30).replace('2\r\n', '').replace('15\r\n', 'x\r\ny\r\n').replace('28\r\n', '28\n')],
])('takes changes back one after the other, until %j is whole again', (before, after) => {
  let text = after
  for (;;) {
    const hunks = hunksOf(linesOf(before), linesOf(text), diffLines(linesOf(before), linesOf(text)))
    // The middle hunk, such as index 1 of 3, has neighbours whose line numbers must still fit
    // afterwards. An empty list gives undefined here, which ends the loop.
    const hunk = hunks.at(Math.floor(hunks.length / 2))
    if (!hunk) break
    text = takeBack(text, hunk)
    expect(hunksOf(linesOf(before), linesOf(text), diffLines(linesOf(before), linesOf(text)))).toHaveLength(hunks.length - 1)
  }
  expect(text).toBe(before)
})
