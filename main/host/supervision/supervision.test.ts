/*
 * Checks when a brain is restarted, given up or killed. The restart policy gets its times as plain
 * numbers, while the two watches run on fake timers. These are advanced asynchronously, because
 * the watchdog awaits its processor readings before it decides.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { RestartPolicy } from './restartPolicy.ts'
import { createStartupWatchdog } from './startupWatchdog.ts'
import { watchLife } from './watchLife.ts'

// At 40,000 the exit at 0 is too old and two remain, so the brain restarts. At 30,000 the exit at
// 0 is exactly as old as the window and still counts, which makes three. The last case shows that
// a long quiet time doesn't undo the failure.
test.each([
  { exits: [0, 20_000, 40_000], last: 'restart' },
  { exits: [0, 10_000, 30_000], last: 'failed' },
  { exits: [0, 10_000, 30_000, 900_000], last: 'failed' },
])('after ends at $exits ms the brain is "$last"', ({ exits, last }) => {
  const policy = new RestartPolicy()
  expect(exits.map((at) => policy.recordExit(at)).at(-1)).toBe(last)
})

describe('the watch over a start', () => {
  beforeEach(() => vi.useFakeTimers())
  afterEach(() => vi.useRealTimers())

  test('ends one that stands still, but not while the owner works for it', async () => {
    const onTimeout = vi.fn()
    const watchdog = createStartupWatchdog(15_000, onTimeout)
    await vi.advanceTimersByTimeAsync(14_000)
    watchdog.progress('database')
    await vi.advanceTimersByTimeAsync(14_000)
    watchdog.setBusy(true)
    watchdog.progress('secrets')
    await vi.advanceTimersByTimeAsync(60_000)
    // Progress while busy notes the phase but starts no timer. The end of busy sets the clock
    // anew, so the full 15,000 ms run from here and the minute before doesn't count.
    watchdog.setBusy(false)
    await vi.advanceTimersByTimeAsync(14_999)
    expect(onTimeout).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(onTimeout).toHaveBeenCalledExactlyOnceWith({ afterPhase: 'secrets', idleMs: 15_000 })
    // After the timeout neither call may start a timer again.
    watchdog.setBusy(false)
    watchdog.progress('late')
    expect(vi.getTimerCount()).toBe(0)
  })

  test('gives one that computes twenty periods more', async () => {
    const onTimeout = vi.fn()
    const extended = vi.fn()
    let seconds = 0
    // Every reading adds one second and each period takes two readings, so the difference is 1 and
    // just reaches the minimum. Extensions don't reset the idle time, which therefore grows to 20
    // × 15,000 = 300,000 ms.
    createStartupWatchdog(15_000, onTimeout, { cpuSeconds: async () => seconds += 1, minCpuSeconds: 1, maxExtensions: 20, extended })
    await vi.advanceTimersByTimeAsync(20 * 15_000)
    expect(extended).toHaveBeenCalledTimes(20)
    expect(extended).toHaveBeenLastCalledWith({ afterPhase: 'spawn', idleMs: 300_000, cpuSeconds: 1, extension: 20 })
    expect(onTimeout).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(15_000)
    expect(onTimeout).toHaveBeenCalledOnce()
  })
})

describe('the watch over a running brain', () => {
  beforeEach(() => vi.useFakeTimers())
  afterEach(() => vi.useRealTimers())

  test.each([
    { brain: 'answers', answers: true, cpu: 0, killed: false },
    { brain: 'stands still', answers: false, cpu: 0, killed: true },
    { brain: 'computes for minutes on a busy machine', answers: false, cpu: 0.5, killed: false },
  ])('one that $brain is killed: $killed', async ({ answers, cpu, killed }) => {
    const kill = vi.fn()
    const end = new AbortController()
    let seconds = 0
    // A refusal is an answer too; only a promise that never settles looks like a standstill.
    const ask = vi.fn(() => (answers ? Promise.reject(new Error('refused')) : new Promise(() => {})))
    const logger = { info() {}, warn() {}, error() {} }
    void watchLife({ ask, cpuSeconds: async () => (seconds += cpu), kill, logger, signal: end.signal })
    // Five periods of a minute. The computing brain uses 0.5 seconds in each, above the minimum,
    // and stays within its ten extensions.
    await vi.advanceTimersByTimeAsync(300_000)
    expect(kill).toHaveBeenCalledTimes(killed ? 1 : 0)
    end.abort()
    await vi.advanceTimersByTimeAsync(3_600_000)
    expect(kill).toHaveBeenCalledTimes(killed ? 1 : 0)
    expect(vi.getTimerCount()).toBe(0)
  })
})
