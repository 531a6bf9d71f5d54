import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { listOfferedModels, type OfferedModel } from '#platform/models/discover.ts'
import type { StoredProvider } from '#store/providers/modelProvidersRepo.ts'

import type { Brain } from '../../brain.ts'
import type { Providers } from './providers.ts'

const FRESH_MS = 24 * 3_600_000
const TIMEOUT_MS = 20_000

/** Kinds of models that the same list names and that write no text. */
const NOT_TEXT = /embed|moderation|whisper|transcribe|tts|speech|audio|realtime|image|dall-e|sora|video|veo|imagen|rerank/i

/** Asks the providers that are set up once a day which models they have, since vendors bring out new ones and end old ones. */
export class Offers {
  readonly #brain: Brain
  readonly #providers: Providers
  /** When each provider was last asked, answered or not. */
  readonly #asked = new Map<string, number>()

  constructor(brain: Brain, providers: Providers) {
    this.#brain = brain
    this.#providers = providers
    // A new key may open what the old one did not.
    providers.onChange((id) => this.#asked.delete(id))
  }

  /** Asks again when the last answer is old; a change is told as every other change of the providers. */
  async refresh(provider: StoredProvider): Promise<void> {
    if (provider.kind === 'custom' || provider.config.cloud || !this.#providers.isConfigured(provider)) return
    const last = Math.max(this.#asked.get(provider.id) ?? 0, Date.parse(provider.config.offered?.at ?? '') || 0)
    if (Date.now() - last < FRESH_MS) return
    this.#asked.set(provider.id, Date.now())
    // Without an answer the known models stay.
    await this.#ask(provider.id).catch(() => {})
  }

  /** Asks now, and gives how many models there are. */
  async refreshNow(id: string): Promise<number> {
    this.#asked.set(id, Date.now())
    const count = await this.#ask(id)
    if (count === 0) throw new RpcError(RpcErrorCodes.internal, 'no_model')
    return count
  }

  async #ask(id: string): Promise<number> {
    const endpoint = await this.#providers.endpoint(id)
    if (!endpoint) return 0
    const models = await listOfferedModels(endpoint, AbortSignal.any([this.#brain.stopping, AbortSignal.timeout(TIMEOUT_MS)]))
    // The key that this was asked with may have gone meanwhile.
    if (this.#brain.stopping.aborted || await this.#providers.endpoint(id) !== endpoint) return 0
    const textModels = withoutDatedTwins(models.filter((model) => !NOT_TEXT.test(model.id)))
    if (textModels.length > 0) this.#providers.saveOffered(id, textModels)
    return textModels.length
  }
}

/** Of a model that is listed with and without the date of its version, only the plain name stays. */
function withoutDatedTwins(models: readonly OfferedModel[]): OfferedModel[] {
  const ids = new Set(models.map(({ id }) => id))
  return models.filter(({ id }) => {
    const plain = id.replace(/-\d{4}-\d{2}-\d{2}$/, '')
    return plain === id || !ids.has(plain)
  })
}
