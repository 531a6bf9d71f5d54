import { SecretStore } from '#store/secrets/secretStore.ts'
import { USER_SECRET } from '#store/secrets/userSecretsRepo.ts'

import type { Brain } from '../../brain.ts'
import { Secrets } from '../providers/secrets.ts'

/** The keys that connections use: those of their own imports, and the person's saved secrets that they agreed to. */
export class ConnectionKeys {
  readonly #values: SecretStore

  constructor(brain: Brain) {
    this.#values = new SecretStore(brain.store, new Secrets(brain))
  }

  get(name: string): Promise<string | undefined> {
    return this.#values.get(USER_SECRET, name)
  }

  has(name: string): boolean {
    return this.#values.names(USER_SECRET).includes(name)
  }

  async set(name: string, value: string): Promise<void> {
    await this.#values.set(USER_SECRET, name, value)
  }

  /** Those that came with one import; the person's own secrets stay. */
  removeOf(installationId: string): void {
    const start = keyPrefix(installationId)
    for (const name of this.#values.names(USER_SECRET)) if (name.startsWith(start)) this.#values.remove(USER_SECRET, name)
  }
}

/** What the names of an import's own keys begin with. */
export const keyPrefix = (installationId: string): string => `IMPORT_${installationId.replaceAll('-', '').toUpperCase()}_`
