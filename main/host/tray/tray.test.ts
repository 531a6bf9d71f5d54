/*
 * Drives the tray with a fake icon, a fake theme and a fake clock, and reads the result from the
 * menu it last set. One test follows the status line, the inbox count and the teardown; the other
 * follows pausing and resuming routines. Since the tray gathers changes, the tests let time pass
 * before they look at the menu.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { INDEFINITE_PAUSE_UNTIL, type TrayUpdate } from '#contract/routines/tray.ts'
import { Emitter } from '#platform/base/event.ts'
import type { MenuItem, Shell, ShellTray } from '#platform/shell/api.ts'

import { Tray, type TrayOptions } from './tray.ts'

// Without a zone this is local time, half an hour before the morning that the pause test expects.
beforeEach(() => vi.useFakeTimers({ now: new Date('2030-03-05T07:30:00') }))
afterEach(() => vi.useRealTimers())

const routines = (pausedUntil: string | null): TrayUpdate =>
  ({ next: null, counts: { enabled: 1, awayPaused: 0, scheduled: 0, running: 0, waiting: 0 }, running: [], pausedUntil })

function setUp(options: Partial<TrayOptions> = {}) {
  let menu: readonly MenuItem[] = []
  const icon = {
    onAboutToShow: new Emitter<void>().event,
    onClick: new Emitter<void>().event,
    setImage: vi.fn(),
    setToolTip: vi.fn(),
    // Each rebuild replaces the whole menu, so labels() and find() must be called again after a
    // change.
    setMenu: (items) => void (menu = items),
    destroy: vi.fn(),
  } satisfies ShellTray
  const shell: Pick<Shell, 'createTray' | 'theme'> = {
    createTray: () => icon,
    theme: { dark: true, source: 'system', onChange: new Emitter<void>().event },
  }
  const tray = new Tray({
    shell, platform: 'linux', resourcesDir: '/images', language: 'en', open: vi.fn(), show: vi.fn(), quitAll: vi.fn(), ...options,
  })
  // As long as the tray's rebuild delay. The async form also lets pending promises run.
  const settle = () => vi.advanceTimersByTimeAsync(250)
  return { tray, icon, settle, labels: () => menu.map(({ label }) => label ?? '-'), find: (label: string) => menu.find((item) => item.label === label) }
}

test('the menu tells what goes on and what waits', async () => {
  const show = vi.fn()
  const { tray, icon, settle, labels, find } = setUp({ show, inbox: { count: async () => 12 }, closeWindow: { available: () => false, run() {} } })
  expect(labels()).toEqual(['Starting', '-', 'Open Vesk Bot', 'New chat', '-', 'Quit Vesk Bot'])
  expect(icon.setImage).toHaveBeenCalledWith('/images/tray-dark-32.png')
  tray.updateBackground({ lifecycle: 'ready', brainPhase: 'working' })
  tray.updateActiveRuns(3)
  await settle()
  expect(labels().slice(0, 2)).toEqual(['Running · 3 tasks in progress', '12 waiting for you'])
  find('12 waiting for you')?.click?.()
  expect(show).toHaveBeenCalledWith('inbox')
  // After destroy neither call may start a timer, and those already pending must be gone.
  tray.destroy()
  tray.updateActiveRuns(1)
  tray.refreshInbox()
  expect(vi.getTimerCount()).toBe(0)
})

test('routines are paused until the morning, and the pause shows at once', async () => {
  const pause = vi.fn(async () => {})
  const failed = vi.fn()
  const { tray, settle, labels, find } = setUp({ routines: { pause, resume: () => Promise.reject(new Error('gone')), failed } })
  tray.updateRoutines(routines('2030-03-05T00:00:00.000Z'))
  await settle()
  // The second entry of the submenu is the pause until morning. No background state has been
  // reported yet, which counts as editable, so the click goes through.
  find('Pause routines')?.submenu?.[1]?.click?.()
  expect(pause).toHaveBeenCalledWith(new Date('2030-03-05T08:00:00').toISOString())
  await settle()
  const paused = labels().find((label) => label.startsWith('Routines paused until 08:00'))
  expect(paused).toBeDefined()
  // The resume rejects, so the failure must be reported exactly once.
  find(paused!)?.click?.()
  await settle()
  expect(failed).toHaveBeenCalledOnce()

  tray.updateRoutines(routines(INDEFINITE_PAUSE_UNTIL))
  // While the brain is waking, the item stays visible but can't be used.
  tray.updateBackground({ lifecycle: 'ready', brainPhase: 'waking' })
  await settle()
  expect(find('Routines paused – resume')?.enabled).toBe(false)
})
