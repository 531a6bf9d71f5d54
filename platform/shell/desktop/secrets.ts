import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

import type { ShellSecrets } from '../api.ts'
import type { KeyRing } from './keyRing.ts'

const CIPHER = 'aes-256-gcm'
/** Begins every cipher text, for the day when another way of writing it follows. */
const FORMAT = 1
const KEY_BYTES = 32
const IV_BYTES = 12
const TAG_BYTES = 16

/** Encrypts with a random key that only the key ring keeps, so that what is stored is worth nothing without the login. */
export function createSecrets(keyRing: KeyRing): ShellSecrets {
  let key: Promise<Buffer> | undefined
  const getKey = (): Promise<Buffer> => {
    key ??= readKey(keyRing).catch((error: unknown) => {
      // The key ring may be locked now and open later.
      key = undefined
      throw error
    })
    return key
  }
  return {
    ...(process.platform === 'linux' && { backend: 'secret_service' }),
    isAvailable: () => getKey().then(() => true, () => false),
    async encrypt(plain) {
      const iv = randomBytes(IV_BYTES)
      const cipher = createCipheriv(CIPHER, await getKey(), iv)
      const text = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()])
      return Buffer.concat([Buffer.of(FORMAT), iv, cipher.getAuthTag(), text])
    },
    async decrypt(bytes) {
      if (bytes[0] !== FORMAT) throw new Error('The secret was not encrypted here')
      const [iv, tag, text] = [1, 1 + IV_BYTES, 1 + IV_BYTES + TAG_BYTES].map((start, index, starts) => bytes.subarray(start, starts[index + 1]))
      if (!iv || !tag || !text) throw new Error('The secret is incomplete')
      const cipher = createDecipheriv(CIPHER, await getKey(), iv, { authTagLength: TAG_BYTES })
      cipher.setAuthTag(tag)
      return { result: Buffer.concat([cipher.update(text), cipher.final()]).toString() }
    },
  }
}

async function readKey(keyRing: KeyRing): Promise<Buffer> {
  const known = await keyRing.read()
  if (known !== null) return parseKey(known)
  await keyRing.write(randomBytes(KEY_BYTES).toString('base64'))
  // Read again, because another process may have written at the same time and both must use one key.
  return parseKey((await keyRing.read()) ?? '')
}

function parseKey(text: string): Buffer {
  const key = Buffer.from(text, 'base64')
  if (key.length !== KEY_BYTES) throw new Error('The key ring holds no usable key')
  return key
}
