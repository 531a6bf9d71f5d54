import type { SecretCipher } from '#store/secrets/secretStore.ts'

import type { Redactor } from '../../../log/redactor.ts'
import type { Brain } from '../../brain.ts'
import type { BrainHost } from '../../process/hostClient.ts'

/** Texts that the secret store has encrypted, remembered once they were read: a reply must not wait for the key ring. */
export class Secrets implements SecretCipher {
  readonly #host: BrainHost
  readonly #redactor: Redactor
  readonly #plain = new Map<string, string>()

  constructor({ host, redactor }: Pick<Brain, 'host' | 'redactor'>) {
    this.#host = host
    this.#redactor = redactor
  }

  async encrypt(plain: string): Promise<Uint8Array> {
    this.#redactor.add(plain)
    const cipher = await this.#host.secrets.encrypt(plain)
    this.#plain.set(keyOf(cipher), plain)
    return cipher
  }

  async decrypt(cipher: Uint8Array): Promise<string> {
    const key = keyOf(cipher)
    const known = this.#plain.get(key)
    if (known !== undefined) return known
    const plain = await this.#host.secrets.decrypt(cipher)
    this.#redactor.add(plain)
    this.#plain.set(key, plain)
    return plain
  }

  hide(value: string): void {
    this.#redactor.add(value)
  }

  /** What was read before, without asking anybody. */
  known(cipher: Uint8Array): string | undefined {
    return this.#plain.get(keyOf(cipher))
  }

  forget(cipher: Uint8Array): void {
    this.#plain.delete(keyOf(cipher))
  }
}

const keyOf = (cipher: Uint8Array): string => Buffer.from(cipher).toString('base64')
