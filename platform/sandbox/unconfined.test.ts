/*
 * Runs real commands with `endsWithUs`, to show that the guard put before them kills their group
 * in time and otherwise stays out of their way.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { tmpdir } from 'node:os'

import { expect, test } from 'vitest'

import { spawnUnconfined } from './sandbox.ts'

/** In a container often nobody collects those that have ended. */
const isRunning = (pid: number): boolean => /^\s*[^Z\s]/m.test(spawnSync('ps', ['-o', 'stat=', '-p', String(pid)]).stdout.toString())

test('a command outside the sandbox ends with the process that started it, even when that is killed', async () => {
  const script = `const { spawnUnconfined } = await import(${JSON.stringify(new URL('sandbox.ts', import.meta.url).href)})
    const { pid } = await spawnUnconfined('exec sleep 97', { cwd: '/', hasInput: true, endsWithUs: true })
    process.stdout.write(String(pid))`
  const starter = spawn(process.execPath, ['--input-type=module', '--eval', script], { stdio: ['ignore', 'pipe', 'inherit'] })
  const [pid] = await once(starter.stdout, 'data')
  expect(isRunning(Number(pid))).toBe(true)
  // SIGKILL lets no handler run. The starter's end of the pipe at descriptor 3 just closes, which
  // ends the guard's `read`.
  starter.kill('SIGKILL')
  await expect.poll(() => isRunning(Number(pid)), { timeout: 10_000 }).toBe(false)
})

test('such a command may wait for all that it started itself', async () => {
  // If the guard were a job of this shell, `wait` would hang, as the guard reads until this
  // process is gone.
  const { ended } = await spawnUnconfined('sleep 0.1 & wait; echo done; nope', { cwd: tmpdir(), endsWithUs: true })
  // Bash gives 127 for a command that it can't find.
  expect(await ended).toMatchObject({ exitCode: 127, output: expect.stringMatching(/^done\n.*line 1: nope/) })
})
