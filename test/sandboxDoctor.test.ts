/*
 * Runs the program's own sandbox check and compares its report and exit code with what
 * `availability` finds on the same machine, so the test holds with or without a working sandbox.
 */
import { execFile } from 'node:child_process'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { availability } from '#platform/sandbox/sandbox.ts'

test('the program tells whether commands can be confined, and opens no window for it', async () => {
  const { available } = await availability()
  const { promise, resolve } = Promise.withResolvers<{ code: unknown; told: string }>()
  // Resolves on failure too, since exit code 1 is a valid answer here; without an error the code
  // counts as 0.
  execFile(join(import.meta.dirname, '..', 'bin', 'veskbot'), ['--sandbox-doctor', '--acp'], (error, told) => resolve({ code: error?.code ?? 0, told }))
  const { code, told } = await promise
  expect(told).toMatch(available ? /^ok +it writes nowhere else$/m : /^FAILED +commands can be isolated: \w+/m)
  expect(code).toBe(available ? 0 : 1)
}, 60_000)
