/*
 * Drives findEdits and applyChanges as one step over tiny texts, then diffOf on the changes that
 * findEdits returns.
 */
import { expect, test } from 'vitest'

import { applyChanges, diffOf, type Edit, findEdits } from './edits.ts'

const edit = (text: string, ...edits: Edit[]) => applyChanges(text, findEdits(text, edits))

// Swapping a and b works only because both are looked for in the original; done in turn, the
// second edit would meet two a's and fail as not unique.
test.each<[string, string, Edit[], string]>([
  ['one place', 'a b c', [{ old: 'b', new: '$&' }], 'a $& c'],
  ['all places', 'a.a.a', [{ old: 'a', new: 'b', replaceAll: true }], 'b.b.b'],
  ['several, each in the text as it was', 'a b', [{ old: 'b', new: 'a' }, { old: 'a', new: 'b' }], 'b a'],
  ['lines that end in the way of other systems', 'a\r\nb\r\nc\n', [{ old: 'a\nb', new: 'x\ny\nz' }], 'x\r\ny\r\nz\r\nc\n'],
])('replaces %s', (_, text, edits, result) => expect(edit(text, ...edits)).toBe(result))

test.each<[string, Edit[]]>([
  ['edit_not_unique', [{ old: 'a', new: 'b' }]],
  ['edit_overlap', [{ old: 'a b', new: '' }, { old: 'b a', new: '' }]],
  ['isn\'t in the file', [{ old: 'c', new: '' }]],
  ['is empty', [{ old: '', new: 'c' }]],
])('fails when %s', (reason, edits) => expect(() => edit('a b a', ...edits)).toThrow(reason))

test('a diff shows the changed lines with their places', () => {
  const text = '1\n2\n3\n4\n5'
  // The last two edits touch neighbouring lines yet give two groups: the line of 4 ends at offset
  // 8, and the change of 5 starts there, not before it.
  const changes = findEdits(text, [{ old: '2\n', new: '' }, { old: '4', new: '4a\n4b' }, { old: '5', new: '5!' }])
  expect(diffOf(text, changes, 1000)).toBe('@@ -2,1 +2,0 @@\n-2\n@@ -4,1 +3,2 @@\n-4\n+4a\n+4b\n@@ -5,1 +5,1 @@\n-5\n+5!\n')
  expect(diffOf(text, changes, 5)).toHaveLength(5)
})
