import type { CustomModel } from '#contract/providers/customProvider.ts'
import type { ModelHealthReason, ModelInfo } from '#contract/providers/model.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import { loadKnownModels, type KnownModel } from '#platform/models/catalogue.ts'
import { ModelFailure } from '#platform/models/failure.ts'
import type { StoredProvider } from '#store/providers/modelProvidersRepo.ts'

import { closestRelative, resolveCapabilities, thinkingLevelsOf, UNKNOWN_MODEL } from './capabilities.ts'
import type { Offers } from './offers.ts'
import type { Providers } from './providers.ts'

/** The models that Bots can use, and which of them have refused to answer lately. */
export class Models {
  readonly #providers: Providers
  readonly #offers: Offers
  readonly #failures = new Map<string, ModelHealthReason>()
  /** Those that were asked for: each message needs one, and some providers list hundreds. */
  readonly #found = new Map<string, Promise<ModelInfo | undefined>>()

  constructor(providers: Providers, offers: Offers) {
    this.#providers = providers
    this.#offers = offers
    providers.onChange(() => {
      // What refused an old key may take the new one.
      this.#failures.clear()
      this.#found.clear()
    })
  }

  /** All known models, or only those of providers that are set up. */
  async list(availableOnly = false): Promise<ModelInfo[]> {
    const known = await loadKnownModels()
    let stored = new Map(this.#providers.stored().map((provider) => [provider.id, provider]))
    const asking = [...stored.values()].flatMap((provider) => {
      const asked = this.#offers.refresh(provider)
      // Where nothing is known yet, there is nothing to show before the answer.
      return known.get(provider.id)?.length === 0 && provider.kind === 'builtin' && !provider.config.offered ? [asked] : []
    })
    if (asking.length > 0) {
      await Promise.all(asking)
      stored = new Map(this.#providers.stored().map((provider) => [provider.id, provider]))
    }
    const offered = [...new Set([...known.keys(), ...stored.keys()])].filter((id) => {
      const provider = stored.get(id)
      return !availableOnly || (provider !== undefined && this.#providers.isConfigured(provider))
    })
    return (await Promise.all(offered.map((id) => modelsOf(id, known.get(id) ?? [], stored.get(id))))).flat()
  }

  /** What is known of one model; nothing when its provider doesn't offer it. */
  find(model: ModelPreference): Promise<ModelInfo | undefined> {
    const key = keyOf(model)
    const found = this.#found.get(key) ?? this.#search(model)
    this.#found.set(key, found)
    return found
  }

  /** Why a model cannot answer now, or null. */
  health(model: ModelPreference): ModelHealthReason | null {
    const provider = this.#providers.find(model.provider)
    if (!provider || !this.#providers.isConfigured(provider)) return 'no_model'
    return this.#failures.get(keyOf(model)) ?? null
  }

  /** Takes note that a model answered, or of how it failed. */
  report(model: ModelPreference, failure?: unknown): void {
    const reason = failure instanceof ModelFailure ? healthOf(failure) : undefined
    if (reason) this.#failures.set(keyOf(model), reason)
    else if (failure === undefined) this.#failures.delete(keyOf(model))
  }

  async #search({ provider, id }: ModelPreference): Promise<ModelInfo | undefined> {
    const stored = this.#providers.find(provider)
    const known = stored?.kind === 'custom' ? [] : (await loadKnownModels()).get(provider) ?? []
    const entered = [...enteredModels(stored), ...unknownModels(known, stored)].find((model) => model.id === id)
    if (entered) return (await complete(provider, [entered]))[0]
    return offeredModels(known, stored).find((model) => model.id === id)
  }
}

const keyOf = ({ provider, id }: ModelPreference): string => JSON.stringify([provider, id])

function healthOf({ reason, status }: ModelFailure): ModelHealthReason | undefined {
  if (reason === 'auth_failed') return 'auth_failed'
  return status === 404 ? 'model_not_found' : undefined
}

async function modelsOf(provider: string, known: readonly KnownModel[], stored: StoredProvider | undefined): Promise<ModelInfo[]> {
  const entered = await complete(provider, enteredModels(stored))
  if (stored?.kind === 'custom') return entered
  const offered = [...offeredModels(known, stored), ...await complete(provider, unknownModels(known, stored))]
  const ids = new Set(offered.map(({ id }) => id))
  return [...offered, ...entered.filter(({ id }) => !ids.has(id)).map((model) => ({ ...model, addedByUser: true as const }))]
}

/** What a provider lists itself, described by what is known of it or of its nearest relative; else what was known of it once. */
function offeredModels(known: readonly KnownModel[], stored: StoredProvider | undefined): ModelInfo[] {
  const { offered: list, cloud } = stored?.kind === 'builtin' ? stored.config : {}
  // Only what the person has set up there answers.
  if (cloud?.providerId === 'azure' && Object.keys(cloud.deployments).length > 0) return []
  const offered = list?.models
  if (!offered) return known.map(describe)
  return offered.flatMap(({ id, name }) => {
    const relative = closestRelative(id, known)
    if (!relative) return []
    const model = describe(relative)
    return relative.id === id ? [model] : [{ ...model, id, name: name ?? id, cost: UNKNOWN_COST }]
  })
}

/** What a provider lists of which the packaged catalogue knows no model at all. */
function unknownModels(known: readonly KnownModel[], stored: StoredProvider | undefined): readonly CustomModel[] {
  return known.length === 0 && stored?.kind === 'builtin' ? stored.config.offered?.models.map(({ id, name }) => ({ id, ...(name && { name }) })) ?? [] : []
}

/** The models that the person named. */
function enteredModels(stored: StoredProvider | undefined): readonly CustomModel[] {
  if (!stored) return []
  return stored.kind === 'custom' ? stored.config.models : stored.config.addedModels.map((id) => ({ id }))
}

/** Fills in what the person left out. The catalogue isn't loaded for models that lack nothing. */
async function complete(provider: string, models: readonly CustomModel[]): Promise<ModelInfo[]> {
  const isWhole = models.every(({ contextWindow, maxTokens, input, reasoning }) => contextWindow && maxTokens && input && reasoning !== undefined)
  const resolved = isWhole ? models.map((model) => ({ ...model, capabilities: UNKNOWN_MODEL })) : await resolveCapabilities(models)
  return resolved.map(({ id, name = id, capabilities: known, ...own }) => {
    const reasoning = own.reasoning ?? known.reasoning
    return {
      provider,
      id,
      name,
      contextWindow: own.contextWindow ?? known.contextWindow,
      input: own.input ?? known.input,
      reasoning,
      maxTokens: own.maxTokens ?? known.maxTokens,
      thinkingLevels: thinkingLevelsOf(reasoning),
      cost: UNKNOWN_COST,
    }
  })
}

const UNKNOWN_COST = { input: null, output: null, cacheRead: null, cacheWrite: null }

const describe = ({ input, cost, ...model }: KnownModel): ModelInfo => ({
  ...model,
  input: [...input],
  cost: { ...cost },
  thinkingLevels: thinkingLevelsOf(model.reasoning),
})
