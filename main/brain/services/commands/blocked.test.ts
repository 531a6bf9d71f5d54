/*
 * Gives `blockedPath` error lines in the styles of several programs; a path ends at the first
 * blank, and other errors or lines without a path yield nothing.
 */
import { expect, test } from 'vitest'

import { blockedPath } from './blocked.ts'

test.each([
  ['bash: line 1: /etc/x: Read-only file system', '/etc/x'],
  ["touch: cannot touch '/usr/lib/y': Read-only file system\nmore", '/usr/lib/y'],
  ["Error: EROFS: read-only file system, open '/opt/a b'", '/opt/a'],
  ['mkdir: cannot create directory ‘/srv’: Read-only file system', '/srv'],
  ['OSError: [Errno 30] Read-only file system', undefined],
  ['cat: /etc/x: No such file or directory', undefined],
])('%s', (output, path) => expect(blockedPath(output)).toBe(path))
