import { insertRow, now } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { decoded, encodedValue } from './connectorValue.ts'

const warmConcurrency = 8

/** The system's secure storage, as far as the store needs it. */
export interface SecretCipher {
  encrypt(plain: string): Promise<Uint8Array>
  /** Remembers what it has read. */
  decrypt(cipher: Uint8Array): Promise<string>
  /** Keeps a value out of everything that is logged or shown from now on. */
  hide(value: string): void
}

/** Secrets by scope and name. The database holds them only as the system's secure storage has encrypted them. */
export class SecretStore {
  readonly #store: Store
  readonly #cipher: SecretCipher
  #changes = 0
  /** By secret, since encrypting may take longer for an earlier value than for a later one. */
  readonly #lastChange = new Map<string, number>()

  constructor(store: Store, cipher: SecretCipher) {
    this.#store = store
    this.#cipher = cipher
  }

  async get(scope: string, name: string): Promise<string | undefined> {
    const sql = 'SELECT cipher FROM secrets WHERE scope = ? AND name = ?'
    const row = this.#database.get<{ cipher: Uint8Array }>(sql, scope, name)
    if (!row) return undefined
    const { value, configuration } = decoded(scope, name, await this.#cipher.decrypt(row.cipher))
    if (!configuration) this.#cipher.hide(value)
    return value
  }

  /**
   * `configuration` marks the value of an imported connector that the person lets be seen. `along` is written with the
   * value or not at all; what it throws keeps the old value. False when a later change came first, and nothing was written.
   */
  async set(scope: string, name: string, value: string, { configuration = false, along = () => {} }: { configuration?: boolean; along?: () => void } = {}): Promise<boolean> {
    const plain = encodedValue(scope, name, { value, configuration })
    if (!configuration) this.#cipher.hide(value)
    const change = ++this.#changes
    const cipher = await this.#cipher.encrypt(plain)
    const key = keyOf(scope, name)
    if (change < (this.#lastChange.get(key) ?? 0)) return false
    const at = now()
    this.#database.transaction(() => {
      along()
      insertRow(
        this.#database,
        'secrets',
        { scope, name, cipher, createdAt: at, updatedAt: at },
        'ON CONFLICT (scope, name) DO UPDATE SET cipher = excluded.cipher, updated_at = excluded.updated_at',
      )
    })
    this.#lastChange.set(key, change)
    return true
  }

  remove(scope: string, name: string): boolean {
    this.#lastChange.set(keyOf(scope, name), ++this.#changes)
    return this.#database.run('DELETE FROM secrets WHERE scope = ? AND name = ?', scope, name) > 0
  }

  names(scope: string): string[] {
    return this.#database
      .all<{ name: string }>('SELECT name FROM secrets WHERE scope = ? ORDER BY name', scope)
      .map(({ name }) => name)
  }

  /** Reads all secrets of a scope ahead, so that nothing has to wait for the secure storage later. */
  async warm(scope: string, signal: AbortSignal): Promise<void> {
    const names = this.names(scope).values()
    const readNext = async (): Promise<void> => {
      for (const name of names) {
        if (signal.aborted) return
        // Whoever needs the secret reads it again and hears of the failure.
        await this.get(scope, name).catch(() => {})
      }
    }
    await Promise.all(Array.from({ length: warmConcurrency }, readNext))
  }

  get #database() {
    return this.#store.database
  }
}

const keyOf = (scope: string, name: string): string => JSON.stringify([scope, name])
