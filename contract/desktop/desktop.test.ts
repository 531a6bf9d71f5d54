/*
 * Runs sample values through the desktop contract's schemas, its proxy pattern and its plain
 * functions, with no window or process involved. The schema tests keep one good value and spread a
 * single fault over it, so that a refusal can only come from that fault. The good value is parsed
 * too, since a base that had become invalid would make the refusals pass for the wrong reason.
 */
import { describe, expect, it } from 'vitest'

import { DesktopBackgroundMethods, IndependentBackgroundMethods } from './background.ts'
import { liveIslandSupport } from './liveIslandSupport.ts'
import { pickStartupLabels, STARTUP_LABEL_KEYS, StartupLabelsSchema } from './startupLabels.ts'
import { StartupSnapshotSchema } from './startupSnapshot.ts'
import { SYSTEM_PROXY_URL } from './systemProxy.ts'
import { DesktopUpdateStateSchema } from './updates.ts'

describe('the start-up snapshot', () => {
  const entry = { key: 'bot:1', name: 'Vesk', unread: false, avatar: { shape: 'round', color: 'blue', eyes: 'dots' } }
  const message = { id: '1', role: 'user', text: 'hi' }
  const snapshot = {
    version: 1,
    language: 'system',
    theme: 'dark',
    entries: [entry],
    inboxCount: 0,
    conversation: { name: 'Vesk', messages: [message] },
  }
  it('keeps what the first frame shows', () => {
    expect(StartupSnapshotSchema.parse(snapshot)).toEqual(snapshot)
  })
  // Sizes sit one past their limits: 51 entries against 50, 33 characters against 32, 4,001
  // against 4,000. The spread replaces whole top-level keys, so a nested fault has to rebuild its
  // parents from entry and message.
  it.each([
    { version: 2 },
    { entries: Array.from({ length: 51 }, () => entry) },
    { entries: [{ ...entry, avatar: { ...entry.avatar, shape: 'x'.repeat(33) } }] },
    { conversation: { name: 'Vesk', messages: [{ ...message, text: 'x'.repeat(4_001) }] } },
    { extra: true },
  ])('refuses %j', (fault) => {
    expect(StartupSnapshotSchema.safeParse({ ...snapshot, ...fault }).success).toBe(false)
  })
})

it('takes the first frame’s labels only when all are there', () => {
  const table = new Map<string, string>(STARTUP_LABEL_KEYS.map((key) => [key, `text of ${key}`]))
  // The extra key must be dropped by the pick, because the schema refuses keys outside the list.
  const labels = pickStartupLabels(new Map([...table, ['other.key', 'other']]))
  expect(StartupLabelsSchema.parse({ zh: labels, en: labels })).toEqual({ zh: labels, en: labels })
  // An unknown key, a missing text and one of 401 characters each sink the whole value, though zh
  // stays good.
  for (const fault of [{ 'other.key': 'x' }, { 'chat.send': undefined }, { 'chat.send': 'x'.repeat(401) }]) {
    expect(StartupLabelsSchema.safeParse({ zh: labels, en: { ...labels, ...fault } }).success).toBe(false)
  }
})

it('trims release notes and refuses an update that makes no sense', () => {
  const state = { phase: 'available', currentVersion: '1.0.0', installable: true, notice: true }
  const line = 'x'.repeat(300)
  // With its two spaces the note has 302 characters; it passes because the trim runs before the
  // limit of 300 is checked.
  const parsed = DesktopUpdateStateSchema.parse({ ...state, version: '1.2.3', notes: { zh: [` ${line} `], en: [line] } })
  expect(parsed.notes).toEqual({ zh: [line], en: [line] })
  // A note of one space is empty once trimmed, and a percent has to be whole as well as at most
  // 100.
  const faults = [{ percent: 100.5 }, { percent: 101 }, { version: '1.2' }, { notes: { zh: [' '], en: [line] } }]
  for (const fault of faults) expect(DesktopUpdateStateSchema.safeParse({ ...state, ...fault }).success).toBe(false)
})

it('asks for the background’s state without parameters', () => {
  const { params } = DesktopBackgroundMethods['background.state']
  expect([undefined, {}, { x: 1 }].map((value) => params.safeParse(value).success)).toEqual([true, true, false])
  const patch = IndependentBackgroundMethods['background.preferences'].params
  expect(patch.safeParse({ loginDefaultApplied: true }).success).toBe(false)
})

// The port is required even where the scheme has a default one. A user name fails because "@" is
// not among the host's characters.
it.each([
  ['http://proxy.local:8080', true],
  ['https://[fe80::1]:443', true],
  ['http://proxy.local', false],
  ['socks5://proxy.local:1080', false],
  ['http://proxy.local:8080/path', false],
  ['http://me@proxy.local:8080', false],
])('the system’s proxy %s is usable: %s', (url, usable) => {
  expect(SYSTEM_PROXY_URL.test(url)).toBe(usable)
})

// The signs of Wayland are looked at before DISPLAY, so a session with both counts as Wayland. An
// empty DISPLAY counts as none.
it.each([
  ['darwin', {}, 'supported'],
  ['linux', { DISPLAY: ':0' }, 'supported'],
  ['linux', { DISPLAY: ':0', WAYLAND_DISPLAY: 'wayland-0' }, 'wayland'],
  ['linux', { XDG_SESSION_TYPE: 'wayland' }, 'wayland'],
  ['linux', { DISPLAY: '' }, 'no_display'],
])('the live island on %s with %j: %s', (platform, environment, support) => {
  expect(liveIslandSupport(platform, environment)).toBe(support)
})
