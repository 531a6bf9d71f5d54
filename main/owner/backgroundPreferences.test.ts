/*
 * Tests how stored preferences and the system's start at login are kept in step, against a login
 * manager that lives in memory. Changes go through applyBackgroundPreferences, the decision at a
 * start through applyLoginPolicy, and a deliberate stop through quiesceLogin. The tests read the
 * manager's state afterwards, so they see the outcome and not just the calls.
 */
import { expect, test, vi } from 'vitest'

import type { LoginManagement } from '#contract/wire/ownerState.ts'
import type { BackgroundPreferences, BackgroundPreferencesPatch } from '#contract/wire/preferences.ts'

import { applyBackgroundPreferences, applyLoginPolicy, quiesceLogin } from './backgroundPreferences.ts'

const stored: BackgroundPreferences = { exitBehavior: 'continue', startAtLogin: false }

function context(platform: NodeJS.Platform, login: Partial<LoginManagement> = {}) {
  const management: LoginManagement = { kind: 'launchd', available: true, registered: false, enabled: false, reason: 'available', ...login }
  const manager = {
    // Gives a copy, so that a result taken earlier doesn't change with a later call. The functions
    // below change the shared object.
    query: async () => ({ ...management }),
    register: vi.fn(async () => void (management.enabled = true)),
    disableLogin: vi.fn(async () => void (management.enabled = false)),
    unregister: vi.fn(async () => void (management.registered = false)),
  }
  return { platform, manager, write: vi.fn(async (preferences: BackgroundPreferences) => preferences) }
}

test('start at login is registered and stored together, or neither', async () => {
  const mac = context('darwin')
  const applied = await applyBackgroundPreferences(stored, { startAtLogin: true }, mac)
  expect(applied).toMatchObject({ preferences: { startAtLogin: true }, management: { enabled: true } })

  mac.write.mockRejectedValueOnce(new Error('disk'))
  await expect(applyBackgroundPreferences(applied.preferences, { startAtLogin: false }, mac)).rejects.toThrow('disk')
  // Login was switched off before the write failed, and is registered again from the previous
  // preferences before the error is passed on.
  expect((await mac.manager.query()).enabled).toBe(true)
})

test.each<[NodeJS.Platform, Partial<LoginManagement>, BackgroundPreferencesPatch, boolean]>([
  ['linux', {}, { exitBehavior: 'continue' }, false],
  ['linux', {}, { exitBehavior: 'stop' }, true],
  ['linux', {}, { startAtLogin: true }, true],
  ['darwin', { available: false }, { startAtLogin: true }, false],
  ['darwin', { available: false }, { exitBehavior: 'stop' }, true],
])('on %s with %o, %o is allowed: %s', async (platform, login, patch, allowed) => {
  // Only what the patch asks for is judged: on Linux a patch for startAtLogin passes although the
  // stored exitBehavior is "continue". Without an available manager, "stop" passes because it
  // leaves login alone.
  const change = applyBackgroundPreferences(stored, patch, context(platform, login))
  await (allowed ? change : expect(change).rejects.toThrow('background_platform_unavailable'))
})

test('a new installation starts at login where a window is not needed, and a lost registration is repaired', async () => {
  const mac = context('darwin')
  const first = await applyLoginPolicy(stored, false, mac)
  expect(first).toMatchObject({ defaulted: true, preferences: { startAtLogin: true, loginDefaultApplied: true } })
  // Stands for a registration lost outside the application. The default was already applied, so
  // the next call takes the repair path.
  await mac.manager.disableLogin()
  expect(await applyLoginPolicy(first.preferences, true, mac)).toMatchObject({ defaulted: false, management: { enabled: true } })

  const linux = await applyLoginPolicy(stored, false, context('linux'))
  // The decision is recorded on Linux too, so a later start won't make it again.
  expect(linux).toMatchObject({ defaulted: false, preferences: { startAtLogin: false, loginDefaultApplied: true } })
})

test('a stopped service stays away at the next login, until the next start restores what was chosen', async () => {
  const chosen = { ...stored, startAtLogin: true, loginDefaultApplied: true }
  const mac = context('darwin', { registered: true, enabled: true })
  const unregister = await quiesceLogin(chosen, mac)
  expect(await mac.manager.query()).toMatchObject({ registered: true, enabled: false })
  // Stopping has two steps: quiesceLogin disables login at once, and the function it returns
  // unregisters once the owner's work is done.
  await unregister?.()
  expect(await mac.manager.query()).toMatchObject({ registered: false })
  expect((await applyLoginPolicy(chosen, true, mac)).management.enabled).toBe(true)

  // Linux is turned away before the manager is even asked, the other one because its manager is
  // unavailable.
  for (const other of [context('linux', { registered: true }), context('darwin', { available: false })]) {
    expect(await quiesceLogin(chosen, other)).toBeUndefined()
    expect(other.manager.disableLogin).not.toHaveBeenCalled()
  }
})
