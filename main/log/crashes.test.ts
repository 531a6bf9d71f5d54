/*
 * Runs logCrashes in a child process for each kind of fault, because the fault has to end a whole
 * process and must not take the test runner with it. The child's logger prints entries as JSON, so
 * its stdout stands for the log.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

import { expect, test } from 'vitest'

const module = pathToFileURL(join(import.meta.dirname, 'crashes.ts')).href

test.each([
  ['a promise that nobody minds', 'Promise.reject(new TypeError("my secret"))', { origin: 'unhandledRejection', error: 'TypeError' }],
  ['a thrown text', 'setImmediate(() => { throw "my secret" })', { origin: 'uncaughtException', error: 'string' }],
])('%s ends a process with a line in its log', (_, fault, reason) => {
  const { status, stdout } = spawnSync(process.execPath, ['--input-type=module', '--eval', `
    import { logCrashes } from ${JSON.stringify(module)}
    logCrashes({ error: (entry) => console.log(JSON.stringify(entry)) })
    ${fault}`], { encoding: 'utf8' })
  // The monitor event only observes a fault, so Node still ends the process with code 1.
  expect(status).toBe(1)
  expect(JSON.parse(stdout)).toMatchObject({ module: 'process', event: 'crashed', ...reason })
  expect(stdout).not.toContain('secret')
})
