/*
 * Checks the wording of a Bot's status and the rules for when the island is visible. The first
 * part lays changes over one sample item and compares the English text. The second puts a
 * recording window in place of the real one, so that each `show` leaves a view and each `hide` a
 * null to be popped and compared.
 */
import { expect, test, vi } from 'vitest'

import type { IslandView } from '#contract/desktop/island.ts'
import type { LiveActivityItem } from '#contract/runtime/liveActivity.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { LiveIsland, type LiveIslandOptions } from './liveIsland.ts'
import { statusText } from './statusText.ts'

const item: LiveActivityItem = {
  key: 'run:1',
  botId: 'a0000000-0000-4000-8000-000000000001',
  botName: 'Ann',
  avatar: { shape: 'blob', color: 'violet', eyes: 'marks', image: null },
  kind: 'chat',
  title: 'Trip',
  startedAt: '2026-01-01T00:00:00.000Z',
  target: { view: 'inbox' },
}

// The order of precedence shows in these rows: a step wins over `replying`, and `replying` over
// the title. The step `read_file: a: b.txt` is split at each colon and space, and its target is
// joined again to `a: b.txt`. `Anna` keeps her name, since `Ann` is only the beginning of it.
test.each<[Partial<LiveActivityItem>, string]>([
  [{}, 'Trip'],
  [{ title: null }, 'Working'],
  [{ title: null, kind: 'group' }, 'Working in a group'],
  [{ kind: 'routine' }, 'Routine: Trip'],
  [{ replying: true }, 'Writing an answer'],
  [{ step: 'read_file: a: b.txt', replying: true }, 'Reading a: b.txt'],
  [{ step: 'nobody_knows' }, 'In progress: Use a tool'],
  [{ kind: 'waiting', title: null }, 'Waiting for you'],
  [{ kind: 'waiting', title: 'Ann wants to write' }, 'Waiting for you: wants to write'],
  [{ kind: 'waiting', title: 'Group · Ann wants to write' }, 'Waiting for you: Group · wants to write'],
  [{ kind: 'waiting', title: 'Anna wants to write' }, 'Waiting for you: Anna wants to write'],
  [{ kind: 'waiting', localizedTitle: { zh: '安', en: 'A plan' } }, 'Waiting for you: A plan'],
])('a Bot with %j is said to be "%s"', (changes, text) => {
  expect(statusText({ ...item, ...changes }, 'en', createTranslator('en'))).toBe(text)
})

function island(options: Partial<LiveIslandOptions> = {}) {
  const shown: (IslandView | null)[] = []
  const open = vi.fn()
  // Replaced when the presenter creates its window, so a press before that does nothing.
  let press: (key: string) => void = () => {}
  const presenter = new LiveIsland({
    platform: 'linux',
    env: { DISPLAY: ':0' },
    logger: { info: () => {}, warn: () => {}, error: () => {} },
    inForeground: () => false,
    open,
    createWindow(opens) {
      press = opens
      return { show: (_, view) => void shown.push(view), hide: () => void shown.push(null), destroy: () => {} }
    },
    ...options,
  })
  return { presenter, shown, open, press: (key: string) => press(key) }
}

test('the island shows the kinds of work that were chosen, and only while the person is elsewhere', () => {
  let inForeground = false
  const { presenter, shown, open, press } = island({ inForeground: () => inForeground })
  presenter.activity([item, { ...item, key: 'run:2', kind: 'routine', target: { view: 'settings' } }])
  // No settings have arrived, so no window exists and not even a `hide` is recorded.
  expect(shown).toEqual([])
  presenter.settings({}, 'en')
  expect(shown.pop()?.items.map(({ key, text }) => [key, text])).toEqual([['run:1', 'Trip'], ['run:2', 'Routine: Trip']])
  presenter.settings({ liveIslandKinds: ['routine'] }, 'en')
  expect(shown.pop()?.items.map(({ key }) => key)).toEqual(['run:2'])
  // `run:1` is still among the items but its kind is no longer chosen, so only the press on
  // `run:2` opens something.
  press('run:1')
  press('run:2')
  expect(open.mock.calls).toEqual([[{ view: 'settings' }]])
  inForeground = true
  // The presenter asks for the foreground state only during a refresh, so a change has to be
  // followed by one.
  presenter.refresh()
  expect(shown.pop()).toBeNull()
  inForeground = false
  presenter.guardVisible(true)
  expect(shown.pop()).toBeNull()
  presenter.guardVisible(false)
  expect(shown.pop()?.items).toHaveLength(1)
  presenter.settings({ liveIsland: false }, 'en')
  expect(shown.pop()).toBeNull()
})

test('nothing is started where no island can be shown', () => {
  // `DISPLAY` alone is enough in the other test; here `WAYLAND_DISPLAY` beside it makes the island
  // unsupported.
  const { presenter, shown } = island({ env: { WAYLAND_DISPLAY: 'wayland-0', DISPLAY: ':0' } })
  presenter.settings({}, 'en')
  presenter.activity([item])
  expect(shown).toEqual([])
})
