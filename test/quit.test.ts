import { readdir } from 'node:fs/promises'

import { expect, test } from 'vitest'

import { sleep } from '#platform/base/wait.ts'

import { createDataFolder, startProgram } from './owner.ts'

const refusing = `if (process.argv.includes('--veskbot-background')) process.exit(1)`

test.each([
  ['that goes on behind', {}],
  ['that gets nowhere', { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(refusing)}` }],
])('a person who quits during a start %s is obeyed', async (_, environment) => {
  await using folder = await createDataFolder()
  await using program = startProgram(folder.path, [], environment)
  // Made just before the owner is started.
  const runtime = `${folder.path}/background-runtime`
  await expect.poll(() => readdir(runtime).catch(() => undefined), { timeout: 30_000 }).toBeDefined()
  process.kill(program.pid, 'SIGTERM')
  expect(await Promise.race([program.ended, sleep(15_000)])).toBe(0)
  // The owner that was already on its way finds nobody and ends as well.
  await expect.poll(() => readdir(runtime), { timeout: 30_000 }).not.toContain('owner.json')
}, 90_000)
