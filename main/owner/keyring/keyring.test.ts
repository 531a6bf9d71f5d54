/*
 * Checks when the key ring may be asked at all, and when the person is told that it can't be read.
 * The secret store, idle state and power events are fakes that a test sets or fires by hand, and
 * fake timers move the waiting along. What the store was asked and what `notice` received are the
 * results.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { Emitter } from '#platform/base/event.ts'
import type { ShellPower, ShellSecrets } from '#platform/shell/api.ts'
import { createShell } from '#platform/shell/shell.ts'

import { openKeyring } from './keyring.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function setUp({ launchedAtLogin = false, platform = 'linux' as NodeJS.Platform } = {}) {
  // Supplies the remaining members of `power`; those that matter here are replaced below.
  const shell = createShell({ name: 'Test', version: '1', packaged: false, executable: '' })
  const resume = new Emitter<void>()
  const lock = new Emitter<void>()
  const idleState = vi.fn<ShellPower['idleState']>(() => 'active')
  const store = { isAvailable: vi.fn(async () => true), encrypt: vi.fn(async () => new Uint8Array(1)), decrypt: vi.fn(async () => ({ result: 'key' })) }
  const notice = vi.fn()
  const keyring = openKeyring({
    shell: {
      secrets: store satisfies ShellSecrets,
      power: { ...shell.power, idleState, onResume: resume.event, onLock: lock.event, onUnlock: new Emitter<void>().event },
    },
    platform,
    launchedAtLogin,
    logger: { info() {}, warn() {}, error() {} },
    notice,
  })
  // Turns a rejection into its message, so that one comparison covers available, unavailable and
  // still pending.
  const ask = () => keyring.storage.isAsyncEncryptionAvailable().catch((error: Error) => error.message)
  return { keyring, store, notice, ask, idleState, resume, lock }
}

test('at a login the key ring is left alone until the session has settled', async () => {
  const { ask, store, idleState } = setUp({ launchedAtLogin: true })
  idleState.mockReturnValue('unknown')
  vi.advanceTimersByTime(40_000)
  expect(await ask()).toBe('secure_storage_session_pending')
  idleState.mockReturnValue('idle')
  // The wait counts from the session being seen, not from the login: 40 seconds have passed
  // already, yet another 3 are needed after the first usable idle state.
  expect(await ask()).toBe('secure_storage_session_pending')
  expect(store.isAvailable).not.toHaveBeenCalled()
  vi.advanceTimersByTime(3_000)
  expect(await ask()).toBe(true)
})

test('on a Mac a locked screen closes it, and a wake opens it once the session is back', async () => {
  const { ask, lock, resume, idleState, store } = setUp({ platform: 'darwin' })
  lock.fire()
  expect(await ask()).toBe('secure_storage_session_pending')
  // The wake comes before the session can be read, so the resume event alone must not touch the
  // store.
  idleState.mockReturnValue('unknown')
  resume.fire()
  await vi.advanceTimersByTimeAsync(0)
  expect(store.isAvailable).not.toHaveBeenCalled()
  idleState.mockReturnValue('active')
  // No unlock event is fired here; a readable session after the wake is enough.
  expect(await ask()).toBe(true)
})

test('the person hears of saved keys that can’t be read, and of no key ring that nobody needs', async () => {
  const { keyring, ask, notice, store } = setUp()
  store.isAvailable.mockResolvedValue(false)
  expect(await ask()).toBe(false)
  await vi.advanceTimersByTimeAsync(30_000)
  // The store is unavailable, but nothing has called `wanted` yet, so the person isn't bothered.
  expect(notice).not.toHaveBeenCalled()

  keyring.storage.wanted()
  expect(await ask()).toBe(false)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(notice).toHaveBeenLastCalledWith(true)
  store.isAvailable.mockResolvedValue(true)
  expect(await ask()).toBe(true)
  // The notice is taken back as soon as the store answers again, without another wait.
  expect(notice).toHaveBeenLastCalledWith(false)
  await keyring.stop()
})
