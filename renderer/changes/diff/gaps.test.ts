/*
 * Checks gapRange before, between and after hunks, including a hunk with no newer lines.
 */
import { expect, test } from 'vitest'

import { gapRange } from './gaps.ts'

test('the lines between the hunks are found, with their numbers before and after', () => {
  const hunks = [
    { oldStart: 5, oldLines: 3, newStart: 5, newLines: 5 },
    // Nothing is left of these lines but the place where they were.
    { oldStart: 20, oldLines: 2, newStart: 21, newLines: 0 },
  ]
  expect([0, 1, 2].map((index) => gapRange(hunks, index, 30))).toEqual([
    { from: 1, to: 4, offset: 0 }, { from: 10, to: 21, offset: -2 }, { from: 22, to: 30, offset: 0 },
  ])
  expect(gapRange(hunks, 2, undefined)).toBeUndefined()
  expect(gapRange([{ oldStart: 1, oldLines: 1, newStart: 1, newLines: 1 }], 0, 1)).toBeUndefined()
})
