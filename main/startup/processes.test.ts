/*
 * Checks the liveness test against this very process, an exited child and a refused signal.
 */
import { spawnSync } from 'node:child_process'

import { afterEach, expect, test, vi } from 'vitest'

import { processAlive } from './processes.ts'

afterEach(() => void vi.restoreAllMocks())

test('a process counts while it runs, and not when its id has become that of another user', () => {
  expect(processAlive(process.pid)).toBe(true)
  // spawnSync returns only once the child has exited, so its id names no running process.
  expect(processAlive(spawnSync(process.execPath, ['--version']).pid)).toBe(false)
  vi.spyOn(process, 'kill').mockImplementation(() => {
    throw Object.assign(new Error('kill EPERM'), { code: 'EPERM' })
  })
  expect(processAlive(process.pid)).toBe(false)
})
