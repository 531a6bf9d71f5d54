import type { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params } from '#contract/rpc/tables.ts'
import { reservedSecretName } from '#contract/secrets/reservedSecretName.ts'
import { isAssigned, type UserSecretMeta } from '#contract/secrets/secret.ts'
import { ExecError } from '#platform/base/execError.ts'
import { SecretStore } from '#store/secrets/secretStore.ts'
import { USER_SECRET } from '#store/secrets/userSecretsRepo.ts'

import type { Brain } from '../../brain.ts'
import { UnusableArguments } from '../../tools/wants.ts'
import { secrets as words } from '../../words/secrets.ts'
import { Secrets } from '../providers/secrets.ts'
import { learnOnce } from './learnOnce.ts'

/** Masking shorter values would destroy ordinary texts and still hide nothing. */
const MIN_LENGTH = 4

export type SecretUse = Pick<UserSecretMeta, 'name' | 'revision'>

/** The person's secrets: Bots know their names, and only the commands that were allowed one get its value. */
export class UserSecrets {
  readonly #brain: Brain
  readonly #values: SecretStore
  /** Resolves once every value is known that has to be kept from models; false while the key ring gives them to nobody. */
  readonly learn = learnOnce(() => this.#learn())

  constructor(brain: Brain) {
    this.#brain = brain
    this.#values = new SecretStore(brain.store, new Secrets(brain))
    void this.learn()
  }

  /** Those that the Bot may ask for. */
  of(botId: string): UserSecretMeta[] {
    return this.#brain.store.userSecrets.all().filter((secret) => secret.hasValue && isAssigned(secret, botId))
  }

  /** The ones that a command asks for, as they are now. */
  wanted(botId: string, names: readonly string[]): SecretUse[] {
    const own = new Map(this.of(botId).map(({ name, revision }) => [name, { name, revision }]))
    const unknown = names.filter((name) => !own.has(name))
    if (unknown.length > 0) throw new UnusableArguments(words.unknown(unknown))
    return [...new Set(names)].flatMap((name) => own.get(name) ?? [])
  }

  async set({ name, value, description, assignment, expectedRevision }: Params<Methods, 'secrets.set'>): Promise<UserSecretMeta> {
    if (reservedSecretName(name)) throw new RpcError(RpcErrorCodes.invalidParams, 'secret_name_reserved')
    const { store } = this.#brain
    const save = (): void => {
      const known = this.#check(name, expectedRevision)
      store.userSecrets.save({ name, description: description ?? known?.description ?? '', assignment: assignment ?? known?.assignment ?? { kind: 'all' } })
    }
    // Nobody is asked to unlock the key ring for a change that comes to nothing.
    this.#check(name, expectedRevision)
    if (value) {
      this.#hide(name, value)
      if (!(await this.#values.set(USER_SECRET, name, value, { along: save }))) throw new RpcError(RpcErrorCodes.secretStale, 'secret_stale')
    } else {
      store.database.transaction(() => {
        save()
        if (value === '') this.#values.remove(USER_SECRET, name)
      })
    }
    const secret = store.userSecrets.get(name)
    if (!secret) throw new RpcError(RpcErrorCodes.secretStale, 'secret_stale')
    this.#changed('set', secret)
    return secret
  }

  /** What was allowed for good ends with it, so that nobody gets another secret of the same name for it. */
  remove({ name, expectedRevision }: Params<Methods, 'secrets.delete'>): void {
    const { store } = this.#brain
    const secret = store.database.transaction(() => {
      const known = this.#check(name, expectedRevision)
      store.userSecrets.remove(name)
      this.#values.remove(USER_SECRET, name)
      store.grants.revokeSecret(name)
      return known
    })
    if (secret) this.#changed('removed', secret)
  }

  /** The environment of a command that was allowed these, as long as they are still what was allowed. */
  async environment(botId: string, uses: readonly SecretUse[]): Promise<Record<string, string>> {
    if (uses.length === 0) return {}
    const { store } = this.#brain
    const entries = await Promise.all(uses.map(async ({ name }) => [name, await this.#value(name)] as const))
    const known = new Map(this.of(botId).map((secret) => [secret.name, secret.revision]))
    if (uses.some(({ name, revision }) => known.get(name) !== revision)) throw new ExecError('authorization_changed')
    store.userSecrets.used(uses.map(({ name }) => name))
    for (const { name } of uses) {
      const meta = store.userSecrets.get(name)
      if (meta) this.#brain.emit('secrets.changed', { action: 'set', name, revision: meta.revision, meta })
    }
    return Object.fromEntries(entries)
  }

  async #learn(): Promise<boolean> {
    const { stopping } = this.#brain
    await this.#values.warm(USER_SECRET, stopping)
    if (stopping.aborted) return false
    const results = await Promise.allSettled(this.#values.names(USER_SECRET).map((name) => this.#value(name)))
    return results.every(({ status }) => status === 'fulfilled')
  }

  async #value(name: string): Promise<string> {
    const value = await this.#values.get(USER_SECRET, name)
    if (value === undefined) throw new ExecError('authorization_changed')
    this.#hide(name, value)
    return value
  }

  #hide(name: string, value: string): void {
    if (value.length >= MIN_LENGTH) this.#brain.redactor.addNamed(name, value)
  }

  #check(name: string, expectedRevision: number | undefined): UserSecretMeta | undefined {
    const known = this.#brain.store.userSecrets.get(name)
    if (expectedRevision === undefined && known) throw new RpcError(RpcErrorCodes.secretExists, 'secret_exists')
    if (expectedRevision !== undefined && known?.revision !== expectedRevision) throw new RpcError(RpcErrorCodes.secretStale, 'secret_stale')
    return known
  }

  #changed(action: 'set' | 'removed', secret: UserSecretMeta): void {
    const { store } = this.#brain
    const { name, revision } = secret
    const botId = store.bots.getMain()?.id
    if (botId) store.audit.append({ botId, kind: 'secret.changed', detail: { secretNames: [name], actor: 'user' } })
    this.#brain.emit('secrets.changed', { action, name, revision, meta: action === 'set' ? secret : null })
  }
}
