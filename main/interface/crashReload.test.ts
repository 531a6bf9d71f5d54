/*
 * Fires page crashes under fake timers and counts the reloads, through the limit of three a minute
 * and both answers of the person.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { Emitter } from '#platform/base/event.ts'

import { reloadAfterCrash } from './crashReload.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a page comes back three times a minute, and then when the person wants it to', async () => {
  const gone = new Emitter<string>()
  const reload = vi.fn()
  const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const show = vi.fn()
  let answer = Promise.withResolvers<boolean>()
  const tryAgain = vi.fn(() => answer.promise)
  const stop = reloadAfterCrash({ window: { onPageGone: gone.event, reload, show }, isQuitting: () => false, tryAgain, logger })
  // Waits `after` ms, crashes, then lets the 500 ms reload delay pass, so each call moves the
  // clock by `after` + 500.
  const crash = (after: number, reason = 'crashed'): number => {
    vi.advanceTimersByTime(after)
    gone.fire(reason)
    vi.advanceTimersByTime(500)
    return reload.mock.calls.length
  }
  expect(crash(0, 'clean-exit')).toBe(0)
  // These crashes fall at 500, 10,500 and 20,500 ms. The next comes at 60,500, exactly 60,000
  // after the first, and so is the fourth that counts.
  expect([crash(0), crash(9_500), crash(9_500)]).toEqual([1, 2, 3])
  // A minute after the first crash, which still counts at that very moment.
  expect(crash(39_500)).toBe(3)
  expect(crash(0)).toBe(3)
  expect(tryAgain).toHaveBeenCalledTimes(1)
  answer.resolve(true)
  await vi.waitFor(() => expect(show).toHaveBeenCalledOnce())
  expect(reload).toHaveBeenCalledTimes(4)

  answer = Promise.withResolvers()
  // Agreeing emptied the list of crashes, so three more reloads are granted before the question
  // returns.
  expect([crash(0), crash(0), crash(0), crash(0)]).toEqual([5, 6, 7, 7])
  answer.resolve(false)
  await vi.advanceTimersByTimeAsync(0)
  gone.fire('crashed')
  stop()
  await vi.advanceTimersByTimeAsync(500)
  expect(reload).toHaveBeenCalledTimes(7)
})
