/*
 * Starts the program with a data folder it can't create and checks the sentence on stderr and the
 * exit code.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'

import { expect, test } from 'vitest'

import { createDataFolder } from './owner.ts'

test('a person whose data folder can’t be written to is told so, and not how the program failed', async () => {
  await using folder = await createDataFolder()
  // The parent is a regular file, so no folder can be made below it, whatever rights the user has.
  const dataDir = join(folder.path, 'file', 'data')
  writeFileSync(join(folder.path, 'file'), '')
  const env = { ...process.env, VESKBOT_DATA_DIR: dataDir, LANG: 'en_US.UTF-8', LANGUAGE: 'en', DISPLAY: '', WAYLAND_DISPLAY: '' }
  const program = spawn(join(import.meta.dirname, '..', 'bin', 'veskbot'), { env, stdio: ['ignore', 'ignore', 'pipe'] })
  // Both are awaited together, so the exit event isn't missed while stderr is being read.
  const [told, [code]] = await Promise.all([text(program.stderr), once(program, 'exit')])
  expect(told).toMatch(/^Vesk Bot can’t write to its data folder “.*file\/data”\./m)
  expect(code).toBe(1)
}, 30_000)
