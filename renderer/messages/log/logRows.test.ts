/*
 * Checks how a log is cut into rows, searched, and mapped from a text offset back to a row.
 */
import { expect, test } from 'vitest'

import { findInLog, logRows, rowAt } from './logRows.ts'

const cut = (text: string, columns: number) => logRows(text, columns).map(({ start, end, line }) => `${line} ${text.slice(start, end)}`)

test('lines stay whole, or are cut to the window without halving a character', () => {
  expect(cut('one\n\nthree\n', 0)).toEqual(['1 one', '2 ', '3 three'])
  expect(cut('abcdefgh\nij', 4)).toEqual(['1 abcd', '1 efgh', '2 ij'])
  expect(cut('中文中文a', 4)).toEqual(['1 中文', '1 中文', '1 a'])
  expect(cut('a😀😀', 4)).toEqual(['1 a😀', '1 😀'])
})

test('a search finds each place in its row, whatever the case', () => {
  const text = 'Error: no\nfine\nerror: yes'
  expect(findInLog(text, 'ERROR')).toEqual([0, 15])
  expect(findInLog(text, '')).toEqual([])
  // The first letter grows when lowercased, which would shift the offsets, so the search falls
  // back to exact case.
  expect(findInLog('İ Error', 'Error')).toEqual([2])
  // An offset past the end gives the last row.
  expect([0, 12, 15, 99].map((offset) => rowAt(logRows(text, 0), offset))).toEqual([0, 1, 2, 2])
})
