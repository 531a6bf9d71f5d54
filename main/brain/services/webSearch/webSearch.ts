import * as z from 'zod'

import type { SearchChoice, SearchConfig } from '#contract/search/webSearch.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { SearchEngine } from '#platform/web/search.ts'
import { StoredRecord } from '#store/settings/records.ts'

import type { Brain } from '../../brain.ts'
import { Secrets } from '../providers/secrets.ts'

const RecordSchema = z.strictObject({
  provider: z.enum(['keyless', 'bing', 'duckduckgo', 'brave', 'tavily', 'searxng']),
  baseUrl: z.string().nullable(),
  /** Encrypted by the secret store. */
  apiKey: z.base64().nullable(),
  disclosed: z.boolean(),
})
type Choice = z.infer<typeof RecordSchema>

/** Where searches go as long as the person has chosen nothing, in this order. */
const KEYLESS: readonly SearchEngine[] = [{ provider: 'duckduckgo' }, { provider: 'bing' }]

/** Who searches the web for Bots. */
export class WebSearch {
  readonly #brain: Brain
  readonly #secrets: Secrets
  readonly #record: StoredRecord<z.ZodNullable<typeof RecordSchema>>

  constructor(brain: Brain) {
    this.#brain = brain
    this.#secrets = new Secrets(brain)
    this.#record = new StoredRecord(brain.store, 'search:web', RecordSchema.nullable())
  }

  config(): SearchConfig | null {
    const choice = this.#record.get()
    return choice ? describe(choice) : null
  }

  async choose(wanted: SearchChoice): Promise<SearchConfig> {
    const known = this.#record.get()
    const { provider } = wanted
    const isSame = known?.provider === provider
    const given = 'apiKey' in wanted && wanted.apiKey !== undefined ? await this.#secrets.encrypt(wanted.apiKey) : undefined
    const baseUrl = provider === 'searxng' ? wanted.baseUrl : null
    const choice: Choice = {
      provider, baseUrl,
      apiKey: given ? Buffer.from(given).toString('base64') : (isSame ? known.apiKey : null),
      disclosed: isKeyless(provider) || (isSame && known.disclosed && known.baseUrl === baseUrl),
    }
    this.#set(choice)
    return describe(choice)
  }

  /** The person lets Bots search where nobody needs a key, unless they have chosen something else. */
  agree(): void {
    if (!this.#record.get()) this.#set({ provider: 'keyless', baseUrl: null, apiKey: null, disclosed: true })
  }

  /** The person agrees that searches go to the provider, and to no other than the one that they saw. */
  disclose(provider: SearchConfig['provider'], expectedEndpoint: string | undefined): void {
    const choice = this.#record.get()
    if (choice?.provider !== provider || (provider === 'searxng' && choice.baseUrl !== expectedEndpoint)) {
      throw new RpcError(RpcErrorCodes.busy, 'search_changed')
    }
    this.#set({ ...choice, disclosed: true })
  }

  remove(): void {
    this.#set(null)
  }

  /** Those to ask, one after the other until one answers; none before the person has agreed. */
  async engines(): Promise<readonly SearchEngine[]> {
    const choice = this.#record.get()
    if (!choice || choice.provider === 'keyless') return KEYLESS
    const { provider, baseUrl, apiKey, disclosed } = choice
    if (!disclosed) return []
    if (provider === 'bing' || provider === 'duckduckgo') return [{ provider }]
    if (provider === 'searxng') return baseUrl === null ? [] : [{ provider, address: baseUrl }]
    return apiKey === null ? [] : [{ provider, apiKey: await this.#secrets.decrypt(Buffer.from(apiKey, 'base64')) }]
  }

  #set(choice: Choice | null): void {
    this.#record.set(choice)
    this.#brain.emit('providers.changed', {})
  }
}

const isKeyless = (provider: Choice['provider']): boolean => provider === 'keyless' || provider === 'bing' || provider === 'duckduckgo'

function describe({ provider, baseUrl, apiKey, disclosed }: Choice): SearchConfig {
  if (provider === 'searxng') return { provider, baseUrl: baseUrl ?? '', configured: baseUrl !== null, disclosed }
  return { provider, configured: isKeyless(provider) || apiKey !== null, disclosed }
}
