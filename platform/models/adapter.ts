import type { LanguageModelV3, SharedV3ProviderOptions } from '@ai-sdk/provider'

import { modelFetch } from './modelFetch.ts'
import type { ModelApi } from './providers.ts'

/** Where a model is served and how one gets in. */
export interface ModelEndpoint {
  readonly api: ModelApi
  readonly baseUrl: string
  readonly apiKey?: string | undefined
  readonly headers?: Readonly<Record<string, string>> | undefined
  readonly query?: Readonly<Record<string, string>> | undefined
  /** Where each model has an address of its own under the base. */
  readonly pathOf?: ((model: string) => string) | undefined
  /** Gives headers that have to be new from time to time. */
  readonly authorize?: (() => Promise<Record<string, string>>) | undefined
  /** With which each request is signed, where one key isn't enough. */
  readonly signing?: AwsKeys | undefined
}

export interface AwsKeys {
  readonly region: string
  readonly accessKeyId: string
  readonly secretAccessKey: string
  readonly sessionToken?: string | undefined
}

export type ThinkingLevel = 'off' | 'low' | 'medium' | 'high'

const connected = new WeakMap<ModelEndpoint, Map<string, Promise<LanguageModelV3>>>()

/** Kept as long as the endpoint is, since making a client takes longer than all else that a request needs. */
export function connectModel(endpoint: ModelEndpoint, model: string): Promise<LanguageModelV3> {
  const clientsOfEndpoint = connected.get(endpoint) ?? new Map<string, Promise<LanguageModelV3>>()
  connected.set(endpoint, clientsOfEndpoint)
  const client = clientsOfEndpoint.get(model) ?? createClient(endpoint, model)
  clientsOfEndpoint.set(model, client)
  return client
}

async function createClient(endpoint: ModelEndpoint, model: string): Promise<LanguageModelV3> {
  const { api, baseUrl, apiKey, headers, pathOf, signing } = endpoint
  const create = await clients[api]()
  const baseURL = [baseUrl.replace(/\/+$/, ''), ...(pathOf ? [pathOf(model)] : [])].join('/')
  return create({ baseURL, apiKey, headers: { ...headers }, fetch: fetchOf(endpoint), signing }, model)
}

function fetchOf({ query, authorize }: ModelEndpoint): typeof fetch {
  if (!query && !authorize) return modelFetch
  return async (address, init) => {
    const url = new URL(address instanceof Request ? address.url : address)
    for (const [name, value] of Object.entries(query ?? {})) url.searchParams.set(name, value)
    const headers = new Headers(init?.headers)
    for (const [name, value] of Object.entries((await authorize?.()) ?? {})) headers.set(name, value)
    return modelFetch(url, { ...init, headers })
  }
}

/** The settings of a request that each API has under names of its own. */
export function providerOptions(api: ModelApi, model: string, level: ThinkingLevel = 'off'): SharedV3ProviderOptions {
  switch (api) {
    case 'openai-completions':
      return level === 'off' ? {} : { openaiCompatible: { reasoningEffort: level } }
    case 'openai-responses':
      // Nothing of a conversation is to stay with the provider.
      return { openai: { store: false, ...(level !== 'off' && { reasoningEffort: level }) } }
    case 'anthropic-messages':
      if (level === 'off') return {}
      return {
        anthropic: thinksByBudget(model)
          ? { thinking: { type: 'enabled', budgetTokens: thinkingBudgets[level] } }
          : { thinking: { type: 'adaptive', display: 'summarized' }, effort: level },
      }
    case 'google-generative-ai':
      if (level === 'off') return {}
      return {
        google: {
          thinkingConfig: {
            includeThoughts: true,
            ...(/gemini-[12]\b/.test(model) ? { thinkingBudget: thinkingBudgets[level] } : { thinkingLevel: level }),
          },
        },
      }
    case 'bedrock-converse':
      if (level === 'off') return {}
      return {
        bedrock: {
          reasoningConfig: thinksByBudget(model)
            ? { type: 'enabled', budgetTokens: thinkingBudgets[level] }
            : { type: model.includes('anthropic') ? 'adaptive' : 'enabled', maxReasoningEffort: level },
        },
      }
  }
}

const thinksByBudget = (model: string): boolean => /claude-(3|(opus|sonnet|haiku)-4-([0-5]$|[0-5]-|\d{8}))/.test(model)
const thinkingBudgets = { low: 2048, medium: 8192, high: 16_384 } as const

interface ClientSettings {
  baseURL: string
  apiKey: string | undefined
  headers: Record<string, string>
  fetch: typeof fetch
  signing: AwsKeys | undefined
}
type CreateModel = (settings: ClientSettings, model: string) => LanguageModelV3

// Each client is large, so none loads before it is needed. An empty key keeps it from looking for one in the environment.
const clients: Record<ModelApi, () => Promise<CreateModel>> = {
  'openai-completions': async () => {
    const { createOpenAICompatible } = await import('@ai-sdk/openai-compatible')
    return ({ apiKey, baseURL, headers, fetch }, model) =>
      createOpenAICompatible({ baseURL, headers, fetch, name: 'openaiCompatible', includeUsage: true, ...(apiKey && { apiKey }) }).chatModel(model)
  },
  'openai-responses': async () => {
    const { createOpenAI } = await import('@ai-sdk/openai')
    return (settings, model) => createOpenAI({ ...settings, apiKey: settings.apiKey ?? '' }).responses(model)
  },
  'anthropic-messages': async () => {
    const { createAnthropic } = await import('@ai-sdk/anthropic')
    return (settings, model) => createAnthropic({ ...settings, apiKey: settings.apiKey ?? '' })(model)
  },
  'google-generative-ai': async () => {
    const { createGoogleGenerativeAI } = await import('@ai-sdk/google')
    return (settings, model) => createGoogleGenerativeAI({ ...settings, apiKey: settings.apiKey ?? '' })(model)
  },
  'bedrock-converse': async () => {
    const { createAmazonBedrock } = await import('@ai-sdk/amazon-bedrock')
    return ({ signing, ...settings }, model) => createAmazonBedrock({ ...settings, apiKey: '', ...signing })(model)
  },
}
