import { readdir, readFile } from 'node:fs/promises'

import { expect, test } from 'vitest'

import { createDataFolder, startProgram } from './owner.ts'

test('a person who quits during the start is obeyed', async () => {
  await using folder = await createDataFolder()
  await using program = startProgram(folder.path)
  const log = `${folder.path}/gui-logs/${new Date().toISOString().slice(0, 10)}.log`
  await expect.poll(() => readFile(log, 'utf8').catch(() => ''), { timeout: 30_000 }).toContain('gui_window_created')
  process.kill(program.pid, 'SIGTERM')
  expect(await program.ended).toBe(0)
  // The owner that was already on its way finds nobody and ends as well.
  await expect.poll(() => readdir(`${folder.path}/background-runtime`), { timeout: 30_000 }).not.toContain('owner.json')
}, 90_000)
