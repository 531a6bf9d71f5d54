/*
 * Checks, through tables of inputs and results, how a path is shortened for display, how detours
 * in it are resolved and how a target is read from a summary.
 */
import { expect, test } from 'vitest'

import { displayToolTarget, normalized, toolTarget } from './toolPaths.ts'

const folders = { home: '/home/ana', current: '/srv/site' }
const onWindows = { home: 'C:\\Users\\Ana' }
/**
 * One slash and 99 letters make 100 characters, over the limit of 80, so 40 from the start and 30
 * from the end remain.
 */
const long = `/${'a'.repeat(99)}`

test.each([
  ['read_file', '/home/ana/proj/a.txt', folders, '~/proj/a.txt'],
  ['list_dir', '/home/ana', folders, '~'],
  ['read_file', '/home/anabel/a.txt', folders, '/home/anabel/a.txt'],
  ['edit_file', '/srv/site/src/a.ts', folders, 'src/a.ts'],
  ['list_dir', '/srv/site/', folders, '.'],
  ['read_file', 'c:\\users\\ana\\Notes\\a.txt', onWindows, '~\\Notes\\a.txt'],
  ['read_file', 'notes.txt', folders, 'notes.txt'],
  ['run_command', '/home/ana/run.sh', folders, '/home/ana/run.sh'],
  ['read_file', long, folders, `${long.slice(0, 40)}…${long.slice(-30)}`],
])('%s of %s shows a short path', (tool, target, known, shown) => {
  expect(displayToolTarget(tool, target, known)).toBe(shown)
})

// On a share the server and its folder can't be climbed out of, so the .. after them removes
// nothing.
test.each([
  ['/a/./b/../c', '/a/c'],
  ['/../a', '/a'],
  ['\\\\server\\share\\..\\a', '//server/share/a'],
  ['C:\\a\\..\\..\\b', 'C:/b'],
])('%s leads to %s', (path, expected) => expect(normalized(path)).toBe(expected))

test.each([
  ['read_file', 'read_file: /a', '/a'],
  ['write_file', 'Wrote /a (12 bytes)', '/a'],
  ['edit_file', '写入了 /a（12 字节）', '/a'],
  ['write_file', 'Wrote nothing', undefined],
])('%s with the summary %s worked on %s', (tool, summary, target) => expect(toolTarget(tool, summary)).toBe(target))
