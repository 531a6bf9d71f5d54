/*
 * Lists the models that can draw, picks one of them and has it make pictures. The list joins a
 * fixed table with the image models that custom providers name in their settings, and it is built
 * anew for each call. `choose` takes its pick from the same list that `models` gives out, and
 * `generate` looks the pick up once more to learn which protocol to speak. Whether a provider is
 * set up, and where requests to it go, is asked of the providers service.
 */
import { canonicalImageModelId, type ImageModelInfo } from '#contract/images/model.ts'
import type { ImageModelPage } from '#contract/images/methods.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import { generateImages, type ImageProtocol, type ImageRequest } from '#platform/models/images.ts'
import { knownProvider } from '#platform/models/providers.ts'

import type { Brain } from '../../brain.ts'
import { services as modelProviders } from '../providers/index.ts'

type Selection = Pick<ModelPreference, 'provider' | 'id'>

interface Drawer extends Selection {
  readonly name: string
  readonly protocol: ImageProtocol
}

/** The models of known providers that draw; of two of one provider the better one comes first. */
const KNOWN: readonly Drawer[] = [
  { provider: 'openai', id: 'gpt-image-1', name: 'GPT Image 1', protocol: 'openai-images' },
  { provider: 'google', id: 'gemini-2.5-flash-image', name: 'Gemini 2.5 Flash Image', protocol: 'google-images' },
  { provider: 'xai', id: 'grok-2-image', name: 'Grok 2 Image', protocol: 'openai-images' },
  { provider: 'openrouter', id: 'google/gemini-2.5-flash-image', name: 'Gemini 2.5 Flash Image', protocol: 'openrouter-images' },
]
/**
 * The setting of a custom provider may name a protocol that can't be spoken here; its models are
 * then left out.
 */
const isSpoken = (protocol: string | undefined): protocol is ImageProtocol =>
  protocol === 'openai-images' || protocol === 'google-images' || protocol === 'openrouter-images'

const PAGE = 200
/**
 * Ids are compared in canonical form, so two spellings of one model match. As JSON, provider and
 * id can't run into each other: `a` with `b/c` differs from `a/b` with `c`.
 */
const keyOf = ({ provider, id }: Selection): string => JSON.stringify([provider, canonicalImageModelId(provider, id)])

/** Pictures that Bots have made by the providers that can. */
export class Images {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** The models that draw, those of the person's own providers last. */
  models({ selected, availableOnly, mode, before, limit = PAGE }: ImageModelPage = {}): ImageModelInfo[] {
    const all = this.#drawers().flatMap(({ provider, id, name, source }): ImageModelInfo[] => {
      const configured = this.#isConfigured(provider)
      const recipient = this.#recipient(provider)
      // A model is listed only if the host that would receive the prompt is known. No model here
      // takes a picture as input, so asking for that mode gives an empty list.
      if (!recipient || (availableOnly && !configured) || mode === 'image-to-image') return []
      return [{ provider, id, name, modes: ['text-to-image'], output: ['image'], configured, source, recipient }]
    })
    if (selected) return all.filter((model) => keyOf(model) === keyOf(selected)).slice(0, limit)
    // The cursor is the JSON of provider and id of the last model seen, not its canonical key. If
    // that model is at index 199, the page starts at 200. An unknown cursor gives -1 + 1 = 0, the
    // first page.
    const first = before === undefined ? 0 : all.findIndex(({ provider, id }) => JSON.stringify([provider, id]) === before) + 1
    return all.slice(first, first + limit)
  }

  /** The model that was asked for, or else the first that can be used. */
  choose(wanted?: Selection): Selection | undefined {
    const available = this.models({ availableOnly: true })
    // A wanted model that isn't available gives undefined, not a substitute.
    return wanted ? available.find((model) => keyOf(model) === keyOf(wanted)) : available[0]
  }

  async generate(model: Selection, request: Omit<ImageRequest, 'model'>, signal: AbortSignal): Promise<Buffer[]> {
    const drawer = this.#drawers().find((known) => keyOf(known) === keyOf(model))
    const endpoint = await modelProviders(this.#brain).providers.endpoint(model.provider)
    if (!drawer || !endpoint) throw new Error('no_model')
    // The id sent is the one from the list, even if the caller spelled it differently.
    return generateImages(endpoint, drawer.protocol, { ...request, model: drawer.id }, signal)
  }

  #drawers(): (Drawer & { source: ImageModelInfo['source'] })[] {
    const own = modelProviders(this.#brain).providers.stored().flatMap((provider) => {
      if (provider.kind !== 'custom') return []
      const { imageApi: protocol, imageModels = [] } = provider.config
      return isSpoken(protocol) ? imageModels.map(({ id, name = id }) => ({ provider: provider.id, id, name, protocol, source: 'custom' as const })) : []
    })
    // The order matters: `choose` without a wish takes the first usable entry.
    return [...KNOWN.map((drawer) => ({ ...drawer, source: 'official' as const })), ...own]
  }

  #isConfigured(id: string): boolean {
    const { providers } = modelProviders(this.#brain)
    const provider = providers.find(id)
    return provider !== undefined && providers.isConfigured(provider)
  }

  #recipient(id: string): string | undefined {
    const provider = modelProviders(this.#brain).providers.find(id)
    const address = provider?.kind === 'custom' ? provider.config.baseUrl : knownProvider(id)?.baseUrl
    // A missing or unreadable address gives undefined, which keeps the model out of the list.
    return URL.parse(address ?? '')?.hostname
  }
}
