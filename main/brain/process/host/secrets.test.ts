/*
 * Checks how the secrets client behaves when the owner's key storage is late, silent or broken.
 * Two real peers talk over an in-memory channel, with mocks as the owner's handlers, so errors
 * cross the same RPC layer as in use. Fake timers let the waits of seconds and half a minute pass
 * at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { HostMethods } from '#contract/host/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import { createChannel } from '#platform/shell/ports/port.ts'

import { secureStorageError } from '../../../host/secrets/secretStorageReason.ts'
import { createControlSource } from '../controlSource.ts'
import { utilityPort } from '../utilityPort.ts'
import { client } from './secrets.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function setUp() {
  const [brain, owner] = createChannel().map((port) => createPeer(utilityPort(port), { methods: HostMethods, events: {} }))
  const available = vi.fn(() => true)
  const decrypt = vi.fn(() => 'plain')
  owner!.handle('host.secrets.isAvailable', available)
  owner!.handle('host.secrets.decrypt', decrypt)
  const logger = { info() {}, warn() {}, error() {} }
  // Only fills the link's place for controls; nothing is pushed in these tests.
  const controls = createControlSource<never>(() => undefined, () => {})
  return { ...client({ peer: brain!, logger, controls }), available, decrypt }
}
const failing = (error: Error) => () => {
  throw error
}

test('a key ring that opens late is waited for', async () => {
  const { secrets, decrypt } = setUp()
  // The four queued failures are used up first, then the mock falls back to its default, so the
  // fifth call gives the text.
  for (let count = 0; count < 4; count++) decrypt.mockImplementationOnce(failing(secureStorageError('secure_storage_session_pending')))
  const plain = secrets.decrypt(new Uint8Array([1]))
  await vi.advanceTimersByTimeAsync(5_000)
  expect(await plain).toBe('plain')
  expect(decrypt).toHaveBeenCalledTimes(5)
})

test.each([
  { fault: new RpcError(RpcErrorCodes.timeout, 'RPC timed out'), availability: 'secure_storage_timeout' },
  { fault: new Error('anything'), availability: false },
])('after a failure nobody is asked for half a minute: $availability', async ({ fault, availability }) => {
  const { secrets, available, decrypt } = setUp()
  decrypt.mockImplementation(failing(fault))
  await expect(secrets.decrypt(new Uint8Array([1]))).rejects.toMatchObject({ code: RpcErrorCodes.secretsUnavailable })
  // A timeout is remembered as an error of its own, any other failure as plain unavailability.
  if (availability) await expect(secrets.isAvailable()).rejects.toThrow(availability)
  else expect(await secrets.isAvailable()).toBe(false)
  // The answer came from the remembered failure, without a call to the owner.
  expect(available).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await secrets.isAvailable()).toBe(true)

  // The failing mock is still in place, so this starts a new pause. The clock doesn't move
  // afterwards, which shows that one successful decryption ends the pause early.
  await expect(secrets.decrypt(new Uint8Array([1]))).rejects.toThrow()
  decrypt.mockImplementation(() => 'plain')
  await secrets.decrypt(new Uint8Array([1]))
  expect(await secrets.isAvailable()).toBe(true)
})
