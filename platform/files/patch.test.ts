/*
 * Runs whole patches through parsePatch and placeHunks and compares the text that applyChanges
 * makes of the result. The table covers how hunks find their place and which line ends they leave;
 * the later tests look at the parsed files themselves and at patches that must throw.
 */
import { expect, test } from 'vitest'

import { applyChanges } from './edits.ts'
import { parsePatch, patchedPaths, placeHunks } from './patch.ts'

/**
 * Applies the first parsed file only, so the row with two sections for x passes only when
 * parsePatch joins them into one update.
 */
function apply(text: string, patch: string): string {
  const [file] = parsePatch(patch)
  if (file?.kind !== 'update') throw new Error('No update')
  return applyChanges(text, placeHunks(text, file.hunks))
}

const diff = (...lines: string[]): string => ['--- a/x', '+++ b/x', ...lines].join('\n')
const sections = (...lines: string[]): string => ['*** Begin Patch', '*** Update File: x', ...lines, '*** End Patch'].join('\n')

test.each([
  ['lines in their place', 'a\nb\nc\n', diff('@@ -1,3 +1,3 @@', ' a', '-b', '+B', ' c'), 'a\nB\nc\n'],
  ['the nearest of several places, whatever the counts say', 'a\nb\na\nb\na\n', diff('@@ -3,9 +3,9 @@', '-a', '+x'), 'a\nb\nx\nb\na\n'],
  ['several hunks', 'a\nb\nc\nd\n', diff('@@ -1 +1 @@', '-a', '+1', '@@ -4 +4 @@', '-d', '+4'), '1\nb\nc\n4\n'],
  ['line ends of other systems', 'a\r\nb\r\n', diff('@@ -1,2 +1,3 @@', ' a', '+x', ' b'), 'a\r\nx\r\nb\r\n'],
  ['a last line without an end', 'a\nb', diff('@@ -2 +2 @@', '-b', '\\ No newline at end of file', '+c'), 'a\nc'],
  ['what comes below a line', 'f:\n  x\ng:\n  x\n', sections('@@ g:', '-  x', '+  y'), 'f:\n  x\ng:\n  y\n'],
  ['hunks in any order, and in two sections', 'a\nb\nc\n', sections('@@', '-c', '+3', '*** Update File: x', '@@', '-a', '+1'), '1\nb\n3\n'],
  ['blanks that a model got wrong', 'a  \n\tb\n', sections('-a', '-b', '+c'), 'c\n'],
  ['the end of a file', 'a\nb', sections('@@', '+c', '*** End of File'), 'a\nb\nc\n'],
])('changes %s', (_, text, patch, result) => expect(apply(text, patch)).toBe(result))

test('files are added, removed and moved', () => {
  const files = parsePatch(['*** Begin Patch', '*** Add File: a', '+1', '+', '*** Delete File: b', '*** Update File: c', '*** Move to: d', '@@', '-x', '+y', '*** End Patch'].join('\n'))
  expect(files).toMatchObject([{ kind: 'add', content: '1\n\n' }, { kind: 'delete' }, { kind: 'update', moveTo: 'd' }])
  expect(patchedPaths(files)).toEqual(['a', 'b', 'c', 'd'])
  // In a diff, /dev/null on the old side means a new file and on the new side a removed one, whose
  // hunks are dropped.
  expect(parsePatch('--- /dev/null\n+++ b/a\n@@ -0,0 +1 @@\n+1\n--- a/b\n+++ /dev/null\n@@ -1 +0,0 @@\n-x')).toEqual([{ kind: 'add', path: 'a', content: '1\n' }, { kind: 'delete', path: 'b' }])
})

test('a patch that doesn\'t fit is refused', () => {
  expect(() => apply('a\n', diff('@@ -1 +1 @@', '-b', '+c'))).toThrow('aren\'t in the file')
  expect(() => parsePatch('hello')).toThrow('names no file')
})
