/*
 * Drives the client lifetime with fake timers and spies for `drain` and `stop`, so that the end of
 * an owner can be observed without ending anything. Window `a` is attached first and then leaves,
 * by a clean detach or by a broken connection. The counts of calls tell whether the owner stops or
 * goes on without a window.
 */
import { spawnSync } from 'node:child_process'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { RECONNECT_GRACE_MS, createBackgroundClientLifetime } from './clientLifetime.ts'

/**
 * `spawnSync` returns only after the process has exited, so this pid belongs to a process that is
 * gone.
 */
const deadPid = spawnSync(process.execPath, ['--version']).pid

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function lifetime(exitBehavior: 'stop' | 'continue') {
  const drain = vi.fn(async () => {})
  const stop = vi.fn(async () => {})
  const failed = vi.fn()
  const clients = createBackgroundClientLifetime({ effectiveStop: () => exitBehavior === 'stop', drain, stop, failed })
  clients.attach('a')
  return { clients, drain, stop }
}

test.each<['stop' | 'continue', boolean, string]>([
  ['stop', false, 'stops'],
  ['continue', false, 'drains'],
  ['continue', true, 'stops'],
])('with "%s" (asked to stop: %s) the last window to leave %s', async (exitBehavior, explicit, outcome) => {
  const { clients, drain, stop } = lifetime(exitBehavior)
  await clients.detach('a', explicit)
  await vi.advanceTimersByTimeAsync(25)
  expect([stop.mock.calls.length, drain.mock.calls.length]).toEqual(outcome === 'stops' ? [1, 0] : [0, 1])
})

test('a lost window may come back; when its process is gone the owner ends', async () => {
  const returned = lifetime('stop')
  const waiting = returned.clients.disconnected('a', process.pid)
  // The window is back halfway through its grace. The full grace then passes as well, to show that
  // neither call comes late.
  await vi.advanceTimersByTimeAsync(RECONNECT_GRACE_MS / 2)
  returned.clients.attach('b')
  await vi.advanceTimersByTimeAsync(RECONNECT_GRACE_MS)
  await waiting
  expect(returned.drain).not.toHaveBeenCalled()
  expect(returned.stop).not.toHaveBeenCalled()

  const crashed = lifetime('stop')
  await crashed.clients.disconnected('a', deadPid)
  await vi.advanceTimersByTimeAsync(25)
  expect(crashed.stop).toHaveBeenCalledOnce()
  expect(crashed.drain).toHaveBeenCalledOnce()
})
