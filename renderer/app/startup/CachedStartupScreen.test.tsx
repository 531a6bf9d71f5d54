/*
 * Tests the cached screen and the hook that decides how long it stays. The first test replaces the
 * bridge on `window`, pushes a progress event through it and reads the rendered rows and status.
 * The second drives `useStartupCover` alone with faked timers, through a small component that
 * prints its answer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { pickStartupLabels, StartupLabelsSchema } from '#contract/desktop/startupLabels.ts'
import type { StartupProgressEvent } from '#contract/desktop/startupProgress.ts'
import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import { tables } from '#contract/text/dictionary.ts'

import { CachedStartupScreen } from './CachedStartupScreen.tsx'
import { type CoverFacts, useStartupCover } from './useStartupCover.ts'

const labels = StartupLabelsSchema.parse({ zh: pickStartupLabels(tables.zh), en: pickStartupLabels(tables.en) })
const entry = (name: string, more: Partial<StartupSnapshot['entries'][number]> = {}) => ({ key: `dm:${name}`, name, unread: false, ...more })
/**
 * The entries differ in where they belong: an open section, a collapsed one, a collapsed one while
 * pinned, and a section id that isn't in the list.
 */
const snapshot: StartupSnapshot = {
  version: 1,
  language: 'en',
  theme: 'system',
  inboxCount: 0,
  sections: [{ id: 'open', name: 'Open', collapsed: false }, { id: 'closed', name: 'Closed', collapsed: true }],
  entries: [
    entry('in open', { sectionId: 'open' }),
    entry('in closed', { sectionId: 'closed' }),
    entry('pinned in closed', { sectionId: 'closed', pinned: true }),
    entry('in none', { sectionId: 'gone' }),
  ],
}

afterEach(() => {
  vi.useRealTimers()
  // Possible only because the test defines the property as configurable.
  Reflect.deleteProperty(window, 'veskbotStartup')
})

test('the screen follows the start, lists conversations as the sidebar does, and reports itself once', async () => {
  const timing = vi.fn()
  // Does nothing until a listener is handed to `onProgress`. From then on it is that listener, and
  // the test can send events itself.
  let tell = (_event: StartupProgressEvent): void => {}
  const onProgress = (listener: typeof tell) => {
    tell = listener
    return () => {}
  }
  Object.defineProperty(window, 'veskbotStartup', { configurable: true, value: { timing, onProgress } })

  const { rerender } = await render(<CachedStartupScreen snapshot={snapshot} labels={labels} />)
  // Buttons without text, such as those with only an icon, are dropped. What remains shows the
  // order: the pinned entry comes first although its section is collapsed, the one with an unknown
  // section stands outside any, and "in closed" is hidden.
  const rows = [...document.querySelectorAll('nav :is(li, section) button')].map(({ textContent }) => textContent.trim()).filter(Boolean)
  expect(rows).toEqual(['pinned in closed', 'in none', 'Open', 'in open', 'Closed'])
  const status = page.getByRole('status')
  await expect.element(status).toHaveTextContent('Connecting View only for now')
  tell({ lifecycle: 'starting', phase: 'migrations' })
  await expect.element(status).toHaveTextContent('Connecting: reading your data View only for now')
  await rerender(<CachedStartupScreen snapshot={snapshot} labels={labels} connected />)
  await expect.element(status).toHaveTextContent('Updating View only for now')

  await expect.poll(() => timing.mock.calls).toEqual([[{ method: 'cached_screen', durationMs: expect.any(Number), ok: true }]])
  // The new key mounts a fresh screen, whose effect runs again. Only the flag in the module keeps
  // it from reporting twice.
  await rerender(<CachedStartupScreen key="again" snapshot={snapshot} labels={labels} />)
  // Gives a second report, which would be sent from a timer, the time to show up before the count
  // is checked.
  await new Promise((resolve) => setTimeout(resolve))
  expect(timing).toHaveBeenCalledOnce()
})

test('the screen goes when all is there, and else 3 seconds after the brain', async () => {
  const Cover = (facts: CoverFacts) => <p>{useStartupCover(facts) ? 'covered' : 'live'}</p>
  const waiting = { connected: false, settled: false, failed: false, leftChat: false }
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { container, rerender } = await render(<Cover {...waiting} />)
  // A minute without a connection doesn't use up the patience, as its timer starts with
  // `connected`.
  await vi.advanceTimersByTimeAsync(60_000)
  await rerender(<Cover {...waiting} connected />)
  await vi.advanceTimersByTimeAsync(2_999)
  expect(container.textContent).toBe('covered')
  // 2,999 + 1 ms reaches the 3,000 ms of patience exactly.
  await vi.advanceTimersByTimeAsync(1)
  await expect.poll(() => container.textContent).toBe('live')

  // Another key starts the hook with fresh state, so that the cover stands again.
  await rerender(<Cover key="other" {...waiting} connected />)
  expect(container.textContent).toBe('covered')
  await rerender(<Cover key="other" {...waiting} connected settled />)
  // All facts are back to false, yet the cover stays away because the hook remembers the
  // dismissal.
  await rerender(<Cover key="other" {...waiting} />)
  expect(container.textContent).toBe('live')
})
