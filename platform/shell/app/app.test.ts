/*
 * Runs the application as real processes, since locks, signals and exits can't be seen from within
 * one. Each test has a fresh folder, which stands for the role folder that launches compete for.
 * Commands go to the fixture line by line on its input, and its events come back as lines of its
 * output.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

// Whole processes start here, which a busy machine may take long for.
vi.setConfig({ testTimeout: 60_000 })

const fixture = join(import.meta.dirname, 'fixtures', 'app.ts')
const started: ChildProcess[] = []
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'app-'))
})

afterEach(() => {
  // `splice(0)` empties the list as well, so the next test doesn't kill these again.
  for (const app of started.splice(0)) app.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
})

function start(...argv: string[]) {
  // The fixture starts itself anew by its first line, so this Node.js must be the first on the path.
  const env = { ...process.env, PATH: `${join(process.execPath, '..')}:${process.env['PATH']}` }
  const app = spawn(process.execPath, [fixture, folder, ...argv], { env, stdio: ['pipe', 'pipe', 'inherit'] })
  started.push(app)
  const lines = createInterface(app.stdout)[Symbol.asyncIterator]()
  // Listens for the exit from the start, so one that comes before the test awaits it isn't missed.
  return {
    app,
    ended: once(app, 'exit').then(([code]) => code as number | null),
    // Undefined once the output has ended, which is how tests see that nothing more was told.
    line: async () => (await lines.next()).value as string | undefined,
    tell: (command: string) => app.stdin.write(`${command}\n`),
  }
}

test('one process holds the folder, hears of later launches, and frees it when it is killed', async () => {
  const first = start()
  expect(await first.line()).toBe('holds')
  const second = start('link one', 'two')
  expect(await second.line()).toBe('refused')
  expect(await first.line()).toBe('second link one two')
  expect(await second.ended).toBe(0)

  first.app.kill('SIGKILL')
  // The lock is free only when the process is really gone, so the next start has to wait for that.
  await first.ended
  expect(await start().line()).toBe('holds')
})

test('quitting can be cancelled, is asked again, and tells its end once', async () => {
  const { line, tell, ended } = start()
  await line()
  tell('quit')
  expect(await line()).toBe('request')
  tell('quit')
  // The first request was cancelled, which resets `#quitting`; otherwise the second `quit` would
  // return without asking.
  expect([await line(), await line(), await line()]).toEqual(['request', 'about', undefined])
  expect(await ended).toBe(0)
})

test('an exit tells nobody', async () => {
  const { line, tell, ended } = start()
  await line()
  tell('exit 3')
  expect(await line()).toBeUndefined()
  expect(await ended).toBe(3)
})

test('a successor holds the folder that this process held', async () => {
  const { line, tell, ended } = start()
  await line()
  tell('relaunch')
  expect(await ended).toBe(0)
  // The successor starts with its streams ignored, so it can answer only through a file.
  const answer = join(folder, 'successor')
  await expect.poll(() => existsSync(answer) && readFileSync(answer, 'utf8'), { timeout: 10_000 }).toBe('true')
})
