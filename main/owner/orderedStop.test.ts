/*
 * Checks the order of the owner's stop by a log to which each step adds its name. The steps do
 * nothing else, so the log shows what ran, what was skipped and where a second try went on.
 * Failures are made by replacing a step, by a failing start or by a resource that never settles.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { startupFailureCode } from '../startup/startupFailureCode.ts'
import { DISPOSE_DEADLINE_MS, type StopSteps, createBackgroundOwnerLifecycle } from './orderedStop.ts'

afterEach(() => void vi.useRealTimers())

function recorded(overrides: Partial<StopSteps> = {}) {
  const log: string[] = []
  const step = (name: string) => async () => void log.push(name)
  const lifecycle = createBackgroundOwnerLifecycle({
    requested: (failure) => log.push(failure ? `requested: ${startupFailureCode(failure)}` : 'requested'),
    prepareStop: step('prepare'),
    stopWriter: step('writer'),
    release: step('release'),
    finish: step('finish'),
    failed: () => log.push('failed'),
    disposeTimedOut: (resource) => log.push(`overdue ${resource}`),
    ...overrides,
  })
  // Owned first and second, these have places 0 and 1.
  lifecycle.own(step('first'))
  lifecycle.own(step('second'))
  return { log, lifecycle }
}

test('the writer stops first, then the newest resource; the folder is given free last', async () => {
  const { log, lifecycle } = recorded()
  await lifecycle.initialize(async () => {})
  lifecycle.requestStop()
  // Only the request is reported at once; the steps follow later, or when `stop` is called.
  expect(log).toEqual(['requested'])
  // Both calls share one attempt, so no step is logged twice.
  await Promise.all([lifecycle.stop(), lifecycle.stop()])
  expect(log).toEqual(['requested', 'prepare', 'writer', 'second', 'first', 'release', 'finish'])
  expect(lifecycle.complete).toBe(true)
})

test('a writer that may still run keeps everything after it; the next try begins there', async () => {
  let alive = true
  const { log, lifecycle } = recorded({
    stopWriter: async () => {
      if (alive) throw new Error('alive')
    },
  })
  await lifecycle.initialize(async () => {})
  await expect(lifecycle.stop()).rejects.toThrow('alive')
  // The replaced writer step logs nothing, and its failure kept the resources and the folder
  // untouched.
  expect(log).toEqual(['requested', 'prepare', 'failed'])
  alive = false
  await lifecycle.stop()
  // The first three entries are from the failed try. `prepare` is not among the new ones, as it
  // had succeeded.
  expect(log.slice(3)).toEqual(['second', 'first', 'release', 'finish'])
})

test('a failed start is cleaned up and still fails; one that a stop ended does not', async () => {
  const failing = recorded()
  await expect(failing.lifecycle.initialize(() => Promise.reject(new Error('no_port')))).rejects.toThrow('no_port')
  expect(failing.log).toEqual(['requested: no_port', 'prepare', 'writer', 'second', 'first', 'release', 'finish'])

  const stopped = recorded()
  await stopped.lifecycle.initialize(async () => {
    stopped.lifecycle.requestStop()
    // Throws the signal's own reason, by which `initialize` tells a start ended by a stop from one
    // that failed.
    stopped.lifecycle.signal.throwIfAborted()
  })
  expect(stopped.log.at(-1)).toBe('finish')
})

test('a resource that never ends is waited for in vain only so long', async () => {
  vi.useFakeTimers()
  const { log, lifecycle } = recorded()
  // The third resource has place 2 and, being the newest, is disposed of first; the other two must
  // still get their turn.
  lifecycle.own(() => new Promise(() => {}))
  await lifecycle.initialize(async () => {})
  const stop = lifecycle.stop()
  await vi.advanceTimersByTimeAsync(DISPOSE_DEADLINE_MS)
  await stop
  expect(log).toContain('overdue 2')
  expect(log.at(-1)).toBe('finish')
})
