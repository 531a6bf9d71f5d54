/*
 * Runs a real OwnerDesktop and OwnerState against a fake shell, and checks what the person would
 * see in the icon's menu. The fake tray writes each menu it is given into a shared list, which the
 * tests read back as labels or click through. Window presence and the inbox count sit in one
 * mutable object that the desktop reads through callbacks, so a test changes a value and then
 * triggers the desktop.
 */
import { expect, test, vi } from 'vitest'

import type { Settings } from '#contract/settings/settings.ts'
import { Emitter } from '#platform/base/event.ts'
import type { MenuItem, Shell } from '#platform/shell/api.ts'

import { OwnerDesktop } from './ownerDesktop.ts'
import { OwnerState } from './ownerState.ts'

function setUp() {
  const menus: (readonly MenuItem[])[] = []
  const createTray: Shell['createTray'] = () => {
    // The index stays right only while one tray exists at a time, since `destroy` splices the
    // list; `refresh` hides the old tray before it makes another.
    const place = menus.push([]) - 1
    return {
      onAboutToShow: new Emitter<void>().event,
      onClick: new Emitter<void>().event,
      setImage() {},
      setToolTip() {},
      setMenu: (menu) => void (menus[place] = menu),
      destroy: () => void menus.splice(place, 1),
    }
  }
  const shell = {
    createTray,
    theme: { dark: false, source: 'system', onChange: new Emitter<void>().event },
    app: { locale: 'en' },
  } as unknown as Shell
  const window = { attached: false, waiting: 0 }
  const broadcast = vi.fn()
  const quit = vi.fn()
  const desktop = new OwnerDesktop({
    shell, broadcast, quit,
    countInbox: async () => window.waiting,
    dataDir: '/data', resourcesDir: '/resources', dev: true, originalEnv: {},
    logger: { info() {}, warn() {}, error() {} },
    state: new OwnerState('linux', { instance: '', version: '1' }),
    signal: new AbortController().signal,
    wake: () => {},
    attached: () => window.attached,
  })
  // The constructor makes no tray; this first refresh does.
  desktop.refresh()
  return { desktop, window, broadcast, quit, labels: () => menus.map((menu) => menu.map(({ label }) => label)), last: () => menus.at(-1)?.at(-1) }
}

const settings = (changes: Partial<Settings>) => ({ language: 'en', theme: 'system', onboardingCompleted: true, ...changes }) as Settings

test('without a window the icon is always there, beside one as the person likes, and in their language', () => {
  const { desktop, window, labels } = setUp()
  desktop.applySettings(settings({ showTrayIcon: false }))
  expect(labels()).toEqual([expect.arrayContaining(['Open Vesk Bot'])])
  window.attached = true
  desktop.refresh()
  expect(labels()).toEqual([])
  desktop.applySettings(settings({ showTrayIcon: true, language: 'zh' }))
  expect(labels()).toEqual([expect.arrayContaining(['打开 Vesk Bot'])])
  // After `dispose` a refresh returns early, so no icon comes back.
  desktop.dispose()
  desktop.refresh()
  expect(labels()).toEqual([])
})

test('quitting from the icon closes the windows, which then stop the owner; without one it stops itself', () => {
  const { desktop, window, broadcast, quit, last } = setUp()
  last()?.click?.()
  expect(quit).toHaveBeenCalledOnce()
  window.attached = true
  // No refresh is needed here: the menu entry asks `attached` when it is clicked.
  last()?.click?.()
  expect(broadcast.mock.calls).toEqual([[{ kind: 'quit', stop: true }]])

  // A window must still be attached, or `navigate` would start a real interface process instead of
  // broadcasting.
  desktop.navigate({ view: 'settings' })
  desktop.navigate({ view: 'inbox' })
  expect(broadcast).toHaveBeenLastCalledWith({ kind: 'open' })
  expect([desktop.takeNavigation(), desktop.takeNavigation()]).toEqual([{ view: 'inbox' }, undefined])
  desktop.dispose()
})

test('the icon tells how many things wait, and leads to them', async () => {
  const { desktop, window, labels } = setUp()
  desktop.applySettings(settings({}))
  window.waiting = 3
  desktop.refreshInbox()
  // The count arrives through a promise, so the menu is polled until it shows 3.
  await vi.waitFor(() => expect(labels()).toEqual([expect.arrayContaining(['3 waiting for you'])]), { timeout: 5000 })
  desktop.dispose()
})
