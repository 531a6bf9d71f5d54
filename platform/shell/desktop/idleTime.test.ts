/*
 * Checks that idleSeconds asks its Linux sources in order and passes over those that fail, with
 * small shell scripts standing in for the real programs in a temporary folder that comes first in
 * PATH.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { idleSeconds } from './idleTime.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'idle-'))
  vi.stubEnv('PATH', [folder, '/usr/bin', '/bin'].join(delimiter))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})
const install = (name: string, script: string) => writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

test.runIf(process.platform === 'linux')('the first part of the desktop that knows tells for how long nobody has done anything', async () => {
  install('gdbus', 'exit 1')
  install('xprintidle', 'exit 1')
  expect(await idleSeconds()).toBeUndefined()
  // gdbus still fails, so this one is asked: 61500 / 1000 is rounded down to 61.
  install('xprintidle', 'echo 61500')
  expect(await idleSeconds()).toBe(61)
  install('gdbus', `echo '(uint64 5000,)'`)
  expect(await idleSeconds()).toBe(5)
})
