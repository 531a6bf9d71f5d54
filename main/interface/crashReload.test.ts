import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { Emitter } from '#platform/base/event.ts'

import { reloadAfterCrash } from './crashReload.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a page comes back three times a minute at most', () => {
  const gone = new Emitter<string>()
  const reload = vi.fn()
  const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const stop = reloadAfterCrash({ onPageGone: gone.event, reload }, () => false, logger)
  const crash = (after: number, reason = 'crashed'): number => {
    vi.advanceTimersByTime(after)
    gone.fire(reason)
    vi.advanceTimersByTime(500)
    return reload.mock.calls.length
  }
  expect(crash(0, 'clean-exit')).toBe(0)
  expect([crash(0), crash(9_500), crash(9_500)]).toEqual([1, 2, 3])
  // A minute after the first crash, which still counts at that very moment.
  expect(crash(39_500)).toBe(3)
  expect(logger.error).toHaveBeenCalledTimes(1)
  expect(crash(0)).toBe(4)
  gone.fire('crashed')
  stop()
  vi.advanceTimersByTime(500)
  expect(reload).toHaveBeenCalledTimes(4)
})
