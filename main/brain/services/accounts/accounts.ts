import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import type { Credential } from '#contract/credentials/credential.ts'
import type { Methods } from '#contract/methods.ts'
import { parseOrigin } from '#contract/permissions/site.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params } from '#contract/rpc/tables.ts'
import { SecretStore } from '#store/secrets/secretStore.ts'

import type { Brain } from '../../brain.ts'
import { learnOnce } from '../secrets/learnOnce.ts'

const SCOPE = 'credential'

const SignInSchema = z.strictObject({ username: z.string(), password: z.string(), totp: z.string().optional() })
type SignIn = z.infer<typeof SignInSchema>

/** The person's accounts on websites. What they sign in with is kept from every Bot. */
export class Accounts {
  readonly #brain: Brain
  readonly #signIns: SecretStore
  /** Resolves once every password is known that has to be kept from models. */
  readonly learn = learnOnce(() => this.#learn())

  constructor(brain: Brain) {
    this.#brain = brain
    const { encrypt, decrypt } = brain.host.secrets
    // Of what is stored together only parts are secret.
    this.#signIns = new SecretStore(brain.store, { encrypt, decrypt, hide: () => {} })
    void this.learn()
  }

  async save({ id, site, label, username, password, totp, note, botIds }: Params<Methods, 'credentials.save'>): Promise<Credential> {
    const { store } = this.#brain
    const known = id === undefined ? undefined : store.savedAccounts.get(id)
    if (id !== undefined && !known) refuse('unknown_credential')
    const before = known && (await this.#read(known.id))
    const signIn = { username: username ?? before?.username, password: password ?? before?.password, totp: totp === undefined ? before?.totp : (totp ?? undefined) }
    if (signIn.username === undefined || signIn.password === undefined) return refuse('credential_secret_required')
    if (signIn.totp !== undefined && !isTotp(signIn.totp)) refuse('credential_totp_invalid')
    // A name that the person gave stays when the account has another user.
    const kept = known && before && known.label !== masked(before.username) ? known.label : undefined
    const account = {
      id: known?.id ?? randomUUID(), site: originOf(site), label: label ?? kept ?? masked(signIn.username),
      note: note ?? known?.note ?? '', botIds, hasTotp: signIn.totp !== undefined,
    }
    this.#hide({ ...signIn, password: signIn.password })
    const along = (): void => {
      if (known && !store.savedAccounts.get(known.id)) refuse('unknown_credential')
      store.savedAccounts.save(account)
    }
    const isSaved = await this.#signIns.set(SCOPE, account.id, JSON.stringify(signIn), { along })
    const saved = store.savedAccounts.get(account.id)
    if (!isSaved || !saved) return refuse('unknown_credential')
    this.#changed(saved.id, known ? 'credential.updated' : 'credential.saved')
    return saved
  }

  remove(id: string): void {
    const { store } = this.#brain
    const isRemoved = store.database.transaction(() => {
      this.#signIns.remove(SCOPE, id)
      return store.savedAccounts.remove(id)
    })
    if (isRemoved) this.#changed(id, 'credential.deleted')
  }

  async #learn(): Promise<boolean> {
    const { stopping } = this.#brain
    const results = await Promise.allSettled(this.#signIns.names(SCOPE).map((id) => this.#read(id)))
    return !stopping.aborted && results.every(({ status }) => status === 'fulfilled')
  }

  async #read(id: string): Promise<SignIn | undefined> {
    const text = await this.#signIns.get(SCOPE, id)
    if (text === undefined) return undefined
    const signIn = SignInSchema.parse(JSON.parse(text))
    this.#hide(signIn)
    return signIn
  }

  #hide({ password, totp }: Pick<SignIn, 'password' | 'totp'>): void {
    this.#brain.redactor.add(password)
    if (totp) this.#brain.redactor.add(totp)
  }

  #changed(credentialId: string, kind: 'credential.saved' | 'credential.updated' | 'credential.deleted'): void {
    const { store } = this.#brain
    const botId = store.bots.getMain()?.id
    if (botId) store.audit.append({ botId, kind, detail: { credentialId, actor: 'user' } })
    this.#brain.emit('credentials.changed', {})
  }
}

const refuse = (reason: string): never => {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}

/** People type the name of a site, or paste the address of its sign-in page. */
function originOf(typed: string): string {
  const text = typed.trim()
  return parseOrigin(/^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`)?.origin ?? refuse('credential_site_invalid')
}

/** A secret as sites show it, in groups or not, or the address that their picture holds. */
function isTotp(text: string): boolean {
  const url = /^otpauth:/i.test(text) ? URL.parse(text) : undefined
  if (url === null || (url && url.host.toLowerCase() !== 'totp')) return false
  return /^[A-Z2-7]{8,}=*$/i.test((url ? (url.searchParams.get('secret') ?? '') : text).replaceAll(/[\s-]/g, ''))
}

function masked(username: string): string {
  const [, first = '', domain = ''] = /^(.).*?(@[^@]*)?$/u.exec(username) ?? []
  return `${username.length > 1 ? first : ''}•••${domain}`
}
