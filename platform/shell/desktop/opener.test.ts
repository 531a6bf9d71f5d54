/*
 * Checks what revealPath opens on Linux, with a script in place of xdg-open that records its
 * argument.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createOpener } from './opener.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'opener-'))
  vi.stubEnv('PATH', [folder, process.env['PATH']].join(delimiter))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test.runIf(process.platform === 'linux')('a folder is shown from within, a file among its neighbours, and a failure is told', async () => {
  // The script appends its argument to a file beside itself and ends with the result of the
  // existence test, so a missing path makes it fail.
  writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\necho "$1" >> "${0%/*}/shown"\n[ -e "$1" ]', { mode: 0o755 })
  mkdirSync(join(folder, 'inner'))
  const opener = createOpener()
  expect(await opener.revealPath(join(folder, 'inner'))).toBe('')
  expect(await opener.revealPath(join(folder, 'inner', 'file'))).toBe('')
  // The folder itself and the parent of the file are the same path, hence the line twice.
  expect(readFileSync(join(folder, 'shown'), 'utf8')).toBe(`${join(folder, 'inner')}\n`.repeat(2))
  expect(await opener.revealPath(join(folder, 'gone', 'file'))).not.toBe('')
})
