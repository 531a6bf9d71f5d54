/*
 * Drives the heartbeat through a whole life on fake timers: quiet, asked, answered, asked again
 * and given up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { HEARTBEAT_IDLE_MS, HEARTBEAT_TIMEOUT_MS, createBackgroundHeartbeat } from './heartbeat.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a silent peer is asked once, any message of it counts, and silence after that fails once', () => {
  const send = vi.fn()
  const failed = vi.fn()
  const heartbeat = createBackgroundHeartbeat({ send, failed })
  vi.advanceTimersByTime(HEARTBEAT_IDLE_MS - 1)
  expect(heartbeat.receive({ kind: 'open' })).toBe(false)
  // The message came at 14,999 ms, so the timer due at 15,000 only sets itself anew, for 29,999.
  // This step stops at 29,998.
  vi.advanceTimersByTime(HEARTBEAT_IDLE_MS - 1)
  expect(send).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(send.mock.calls).toEqual([[{ kind: 'ping' }]])

  vi.advanceTimersByTime(HEARTBEAT_TIMEOUT_MS - 1)
  expect(heartbeat.receive({ kind: 'pong' })).toBe(true)
  expect(heartbeat.receive({ kind: 'ping' })).toBe(true)
  expect(send.mock.lastCall).toEqual([{ kind: 'pong' }])
  // 15,000 ms lead to the next ping and 90,000 more to the expiry, which reports through
  // `setImmediate`.
  vi.advanceTimersByTime(HEARTBEAT_IDLE_MS + HEARTBEAT_TIMEOUT_MS + 1)
  expect(failed.mock.calls).toEqual([['heartbeat_timeout']])
  // Once failed it takes nothing more, not even its own kind of message.
  expect(heartbeat.receive({ kind: 'ping' })).toBe(false)
})
