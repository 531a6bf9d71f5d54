/*
 * Checks that secrets survive a round trip only with the same key ring, and that a key ring that
 * fails at first can be used once it works. memoryRing stands in for the system's key ring.
 */
import { expect, test, vi } from 'vitest'

import { type KeyRing, systemKeyRing } from './keyRing.ts'
import { createSecrets } from './secrets.ts'

test('a secret is read by whoever has the key ring, and by nobody else', async () => {
  const ring = memoryRing()
  const secrets = createSecrets(ring)
  const cipher = await secrets.encrypt('sk-密钥')
  expect(Buffer.from(cipher).includes('sk-')).toBe(false)
  // Cipher texts that begin so count as written without a key ring.
  expect(Buffer.from(cipher).toString('latin1')).not.toMatch(/^v10/)
  // A second instance has no key in memory, so it has to take the one stored in the ring.
  expect(await createSecrets(ring).decrypt(cipher)).toEqual({ result: 'sk-密钥' })
  await expect(createSecrets(memoryRing()).decrypt(cipher)).rejects.toThrow()
  // Flipping one bit of the last byte must fail the authentication of the cipher text.
  await expect(secrets.decrypt(cipher.with(-1, (cipher.at(-1) ?? 0) ^ 1))).rejects.toThrow()
  // The first byte is the expected format, but the rest is too short for the IV and tag.
  await expect(secrets.decrypt(new Uint8Array([1, 2]))).rejects.toThrow()
})

test.runIf(process.platform === 'linux')('without a key ring secrets are not available, until there is one', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nonexistent')
  const missing = systemKeyRing('Fixture', 'secrets')
  const there = memoryRing()
  let ring: KeyRing = missing
  // The closures look up ring at each call, so the assignment below swaps it for the same secrets
  // object.
  const secrets = createSecrets({ read: () => ring.read(), write: (value) => ring.write(value) })
  expect(await secrets.isAvailable()).toBe(false)
  await expect(secrets.encrypt('a')).rejects.toThrow()
  ring = there
  expect(await secrets.isAvailable()).toBe(true)
  vi.unstubAllEnvs()
})

function memoryRing(): KeyRing {
  let value: string | null = null
  return {
    read: () => Promise.resolve(value),
    write: (text) => {
      value = text
      return Promise.resolve()
    },
  }
}
