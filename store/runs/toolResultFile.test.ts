/*
 * Checks on real temporary folders where a tool's result ends up: within the event up to the byte
 * limit, beyond it in a file.
 */
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import { TOOL_RESULT_INLINE_BYTES, toolResultPayload } from './toolResultFile.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'results-'))
  // Vitest runs a function returned from beforeEach after the test.
  return () => rmSync(folder, { recursive: true })
})

test('a result that is too long for an event lies whole in a private file, and the event has its beginning', () => {
  const fits = 'x'.repeat(TOOL_RESULT_INLINE_BYTES)
  expect(toolResultPayload(folder, fits)).toEqual({ summary: fits })
  expect(readdirSync(folder)).toEqual([])

  // Each character takes 3 bytes, so 8192 bytes hold 2730 of them and 2 bytes of the next, which
  // decode to one U+FFFD.
  const long = '长'.repeat(3000)
  const { summary, result } = toolResultPayload(folder, long)
  expect(summary).toBe(`${'长'.repeat(Math.floor(TOOL_RESULT_INLINE_BYTES / 3))}\uFFFD`)
  expect(result).toEqual({ path: expect.stringMatching(/^run-events\/[0-9a-f-]{36}\.txt$/), bytes: 9000 })
  const file = join(folder, result?.path ?? '')
  expect(readFileSync(file, 'utf8')).toBe(long)
  expect(lstatSync(file).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(folder, 'run-events'))).toHaveLength(1)
})

test('no result is written through a link that took the place of the folder', () => {
  mkdirSync(join(folder, 'elsewhere'))
  symlinkSync(join(folder, 'elsewhere'), join(folder, 'run-events'))
  // One byte over the limit forces the file path, where lstat sees the link itself and not the
  // directory behind it.
  expect(() => toolResultPayload(folder, 'x'.repeat(TOOL_RESULT_INLINE_BYTES + 1))).toThrow('Invalid run event result directory')
  expect(readdirSync(join(folder, 'elsewhere'))).toEqual([])
})
