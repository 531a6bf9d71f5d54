/*
 * Takes, contests, releases and retakes one lock on a real file in a temporary folder.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import { lockFile } from './fileLock.ts'

test('a lock is held once, by a file that nobody else can open, until it is released', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'lock')
  const lock = lockFile(path)
  expect(statSync(path).mode & 0o777).toBe(0o600)
  // Each call opens its own database connection, so even the same process is refused.
  expect(lockFile(path)).toBeUndefined()
  lock?.release()
  expect(lockFile(path)).toBeDefined()
})
