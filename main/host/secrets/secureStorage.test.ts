/*
 * Checks how the secure storage shields its callers from a system store that hangs, says no or
 * writes without protection. The store is a fake whose answers the tests replace one by one, and
 * fake timers let the limit of eight seconds pass at once. A health object records what is
 * reported about the store and decides whether the session counts as ready.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { ShellSecrets } from '#platform/shell/api.ts'

import { createSecureStorage, type SecureStorageOptions } from './secureStorage.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function setUp(options: Partial<SecureStorageOptions> = {}) {
  const store = {
    isAvailable: vi.fn(async () => true),
    encrypt: vi.fn(async (plain: string) => new TextEncoder().encode(plain)),
    decrypt: vi.fn(async () => ({ result: 'plain' })),
  } satisfies ShellSecrets
  return { store, storage: createSecureStorage(store, { info() {}, warn() {}, error() {} }, { platform: 'linux', ...options }) }
}
const health = (ready = true) => ({ ready: vi.fn(() => ready), failed: vi.fn(), healthy: vi.fn(), wanted: vi.fn() })
/**
 * Stays open for good, so only the time limit or dispose() can end the wait for it.
 */
const never = () => new Promise<never>(() => {})

test('a store that hangs costs its callers eight seconds, and the sixteenth of them the last place', async () => {
  const { store, storage } = setUp()
  const hung = Promise.withResolvers<Uint8Array<ArrayBuffer>>()
  // Only this first call hangs; later ones get the fake's normal answer.
  store.encrypt.mockReturnValueOnce(hung.promise)
  const writing = storage.encryptStringAsync('a')
  // One write and fifteen reads fill all sixteen places, so the next call is refused at once
  // instead of waiting.
  const queued = Array.from({ length: 15 }, () => storage.decryptStringAsync(new Uint8Array()))
  // Collected before the clock moves, so that the rejections already have a handler when they
  // come.
  const outcome = Promise.allSettled([writing, ...queued])
  await expect(storage.encryptStringAsync('b')).rejects.toThrow('secure_storage_busy')
  await vi.advanceTimersByTimeAsync(8_000)
  expect((await outcome).every((one) => one.status === 'rejected' && one.reason.message === 'secure_storage_timeout')).toBe(true)
  // The callers have given up, but the store's own call is still open, and until it settles the
  // storage is not restartable.
  expect(storage.restartable).toBe(false)

  hung.resolve(new Uint8Array([1]))
  // The late answer has not been processed yet, so the store still counts as busy; advancing by
  // zero lets the pending promises run.
  expect(await storage.decryptStringAsync(new Uint8Array()).catch((error: Error) => error.message)).toBe('secure_storage_busy')
  await vi.advanceTimersByTimeAsync(0)
  expect(storage.restartable).toBe(true)
  expect(await storage.decryptStringAsync(new Uint8Array())).toEqual({ result: 'plain' })
  // The fifteen queued reads timed out without reaching the store; only the last read did.
  expect(store.decrypt).toHaveBeenCalledOnce()
})

test('the store proves itself once, as soon as the session is ready', async () => {
  const watch = health(false)
  const { store, storage } = setUp({ health: watch })
  await expect(storage.isAsyncEncryptionAvailable()).rejects.toThrow('secure_storage_session_pending')
  watch.ready.mockReturnValue(true)
  expect(await storage.isAsyncEncryptionAvailable()).toBe(true)
  // Once the store has proved itself, a session that is no longer ready does not matter.
  watch.ready.mockReturnValue(false)
  expect(await storage.isAsyncEncryptionAvailable()).toBe(true)
  expect(watch.healthy).toHaveBeenCalledOnce()
  // The proof is a single trial encryption, made neither before the session is ready nor again
  // afterwards.
  expect(store.encrypt).toHaveBeenCalledOnce()
})

test('an answer of "no" and a hang are reported, an unprotected store is refused', async () => {
  const watch = health()
  const { store, storage } = setUp({ health: watch })
  store.isAvailable.mockResolvedValueOnce(false)
  expect(await storage.isAsyncEncryptionAvailable()).toBe(false)
  expect(watch.failed).toHaveBeenCalledTimes(1)

  // Output that starts like this counts as unprotected on Linux, for the probe as well as for a
  // real write. It is refused but not reported as a failure, so the count stays at one.
  store.encrypt.mockResolvedValue(new TextEncoder().encode('v10abc'))
  await expect(storage.isAsyncEncryptionAvailable()).rejects.toThrow('secure_storage_insecure_backend')
  await expect(storage.encryptStringAsync('a')).rejects.toThrow('secure_storage_insecure_backend')
  expect(watch.failed).toHaveBeenCalledTimes(1)

  store.isAvailable.mockImplementation(never)
  // The expectation is attached before time advances; otherwise the rejection would come while
  // nothing handles it.
  const hung = expect(storage.isAsyncEncryptionAvailable()).rejects.toThrow('secure_storage_timeout')
  await vi.advanceTimersByTimeAsync(8_000)
  await hung
  expect(watch.failed).toHaveBeenCalledTimes(2)
})

test('its end ends every wait', async () => {
  const { store, storage } = setUp()
  store.decrypt.mockImplementation(never)
  const waiting = expect(storage.decryptStringAsync(new Uint8Array())).rejects.toThrow('secure_storage_closed')
  storage.dispose()
  await waiting
  // A call made after the end is turned away as busy, while the one that was waiting hears that
  // the storage has closed.
  await expect(storage.decryptStringAsync(new Uint8Array())).rejects.toThrow('secure_storage_busy')
})
