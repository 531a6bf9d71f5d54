import type { CloudConfig, CloudCredentials } from '#contract/providers/cloud.ts'
import type { CustomProvider, CustomProviderInfo } from '#contract/providers/customProvider.ts'
import { AddedModelIdSchema } from '#contract/providers/modelReference.ts'
import type { Provider } from '#contract/providers/provider.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { Emitter } from '#platform/base/event.ts'
import type { ModelEndpoint } from '#platform/models/adapter.ts'
import { cloudEndpoint, cloudProviders } from '#platform/models/cloud.ts'
import type { OfferedModel } from '#platform/models/discover.ts'
import { knownProvider, type KnownProvider, type ModelApi } from '#platform/models/providers.ts'
import type { ModelProvidersRepo, StoredBuiltinProvider, StoredProvider } from '#store/providers/modelProvidersRepo.ts'

import type { Brain } from '../../brain.ts'
import { listProviderCatalog } from './catalogue.ts'
import { Secrets } from './secrets.ts'

const MIN_SECRET_LENGTH = 16

/** How model providers are set up, and the way to those that are. */
export class Providers {
  readonly #brain: Brain
  readonly #repo: ModelProvidersRepo
  readonly #secrets: Secrets
  /** As they are stored; each message asks for one, and some list thousands of models. */
  readonly #known = new Map<string, StoredProvider>()
  readonly #endpoints = new Map<string, Promise<ModelEndpoint | undefined>>()
  readonly #changes = new Emitter<string>()
  /** Tells the id of the provider that changed. */
  readonly onChange = this.#changes.event

  constructor(brain: Brain) {
    this.#brain = brain
    this.#repo = brain.store.modelProviders
    this.#secrets = new Secrets(brain)
  }

  stored(): StoredProvider[] {
    return this.#repo.list()
  }

  find(id: string): StoredProvider | undefined {
    const known = this.#known.get(id)
    if (known) return known
    const stored = this.#repo.get(id)
    if (stored) this.#known.set(id, stored)
    return stored
  }

  /** Whether the person has given all that this provider needs. */
  isConfigured(provider: StoredProvider): boolean {
    return provider.kind === 'custom' || provider.apiKey !== null
  }

  /** The protocol that a provider speaks. */
  api(id: string): ModelApi | undefined {
    const provider = this.find(id)
    return provider?.kind === 'custom' ? provider.config.api : knownProvider(id)?.api
  }

  /** Where and how a provider is reached; nothing while it isn't set up. The same object until the provider changes. */
  endpoint(id: string): Promise<ModelEndpoint | undefined> {
    const known = this.#endpoints.get(id)
    if (known) return known
    const endpoint = this.#readEndpoint(id)
    this.#endpoints.set(id, endpoint)
    // The key ring may have been closed only for a while.
    endpoint.catch(() => this.#endpoints.delete(id))
    return endpoint
  }

  async #readEndpoint(id: string): Promise<ModelEndpoint | undefined> {
    const provider = this.find(id)
    if (!provider || !this.isConfigured(provider)) return undefined
    const apiKey = provider.apiKey ? await this.#secrets.decrypt(provider.apiKey) : undefined
    if (provider.kind === 'builtin') {
      const { cloud } = provider.config
      if (cloud) return this.#cloudEndpoint(cloud, apiKey)
      const known = knownProvider(id)
      return known && { api: known.api, baseUrl: known.baseUrl, apiKey }
    }
    const headers = provider.headers ? parseHeaders(await this.#secrets.decrypt(provider.headers)) : undefined
    // A short word in them is no secret, and masking it would spoil ordinary texts.
    const words = Object.values(headers ?? {}).flatMap((value) => value.split(' '))
    for (const word of words) if (word.length >= MIN_SECRET_LENGTH) this.#brain.redactor.add(word)
    return { api: provider.config.api, baseUrl: provider.config.baseUrl, apiKey, headers }
  }

  #cloudEndpoint(cloud: CloudConfig, secret: string | undefined): ModelEndpoint | undefined {
    const endpoint = secret ? cloudEndpoint(cloud, secret) : undefined
    const { secretAccessKey, sessionToken } = endpoint?.signing ?? {}
    // They were stored together, and each is a secret by itself.
    for (const secret of [secretAccessKey, sessionToken]) if (secret) this.#secrets.hide(secret)
    return endpoint
  }

  /** A built-in provider as it would be reached with another key, or with the one in the environment. */
  async endpointWith(id: string, apiKey: string | undefined): Promise<ModelEndpoint> {
    const { api, baseUrl } = requireKnown(id)
    const key = apiKey ?? await this.#keyInEnv(id)
    this.#secrets.hide(key)
    return { api, baseUrl, apiKey: key }
  }

  async list(): Promise<Provider[]> {
    const [catalogue, inEnvironment] = await Promise.all([listProviderCatalog(), this.#detectKeys()])
    const stored = new Map(this.#repo.list().map((provider) => [provider.id, provider]))
    const entries = catalogue.map((entry): Provider => {
      const provider = stored.get(entry.id)
      stored.delete(entry.id)
      return {
        ...entry,
        configured: provider !== undefined && this.isConfigured(provider),
        envDetected: entry.envVarName !== undefined && inEnvironment.has(entry.envVarName),
        ...(provider?.kind === 'builtin' && {
          modelCount: (provider.config.offered?.models.length ?? entry.modelCount) + provider.config.addedModels.length,
          ...(provider.config.keyHint && { keyHint: provider.config.keyHint }),
        }),
        ...(provider?.kind === 'custom' && customEntry(provider.config)),
      }
    })
    for (const { id, kind, config } of stored.values()) {
      if (kind !== 'custom') continue
      entries.push({ id, group: 'local', auth: 'custom', configured: true, envDetected: false, available: true, ...customEntry(config) })
    }
    return entries
  }

  async setApiKey(id: string, apiKey: string): Promise<void> {
    requireKnown(id)
    const cipher = await this.#secrets.encrypt(apiKey)
    // Only of a long key do the last letters tell nothing about the rest.
    const keyHint = apiKey.length >= MIN_SECRET_LENGTH ? apiKey.slice(-4) : undefined
    const { addedModels } = this.#builtin(id).config
    this.#save({ ...this.#builtin(id), apiKey: cipher, config: { addedModels, ...(keyHint && { keyHint }) } })
  }

  async importFromEnv(id: string): Promise<void> {
    await this.setApiKey(id, await this.#keyInEnv(id))
  }

  async #keyInEnv(id: string): Promise<string> {
    for (const name of requireKnown(id).keyNames) {
      const key = await this.#brain.host.env.read(name)
      if (key) return key.trim()
    }
    throw new RpcError(RpcErrorCodes.invalidParams, 'env_key_missing')
  }

  /** Keeps what a provider says it offers; the packaged catalogue only grows older. */
  saveOffered(id: string, models: readonly OfferedModel[]): void {
    const { config, ...provider } = this.#builtin(id)
    this.#save({ ...provider, config: { ...config, offered: { at: new Date().toISOString(), models: [...models] } } })
  }

  cloudConfig(id: string): CloudConfig | null {
    const provider = this.find(id)
    return provider?.kind === 'builtin' ? provider.config.cloud ?? null : null
  }

  async setCloudCredentials(credentials: CloudCredentials): Promise<void> {
    const { config: cloud, secret } = splitCredentials(credentials)
    const apiKey = await this.#secrets.encrypt(secret)
    const { addedModels } = this.#builtin(cloud.providerId).config
    const deployed = cloud.providerId === 'azure' ? Object.keys(cloud.deployments).filter((id) => AddedModelIdSchema.safeParse(id).success) : []
    this.#save({ id: cloud.providerId, kind: 'builtin', config: { addedModels: [...new Set([...addedModels, ...deployed])], cloud }, apiKey, headers: null })
  }

  addModel(id: string, modelId: string): void {
    if (!isCloud(id)) requireKnown(id)
    const { config, ...provider } = this.#builtin(id)
    this.#save({ ...provider, config: { ...config, addedModels: [...new Set([...config.addedModels, modelId])] } })
  }

  removeModel(id: string, modelId: string): void {
    const { config, ...provider } = this.#builtin(id)
    this.#save({ ...provider, config: { ...config, addedModels: config.addedModels.filter((model) => model !== modelId) } })
  }

  /** Forgets the key of a built-in provider, or a custom provider as a whole. */
  remove(id: string, auth: 'apiKey' | 'cloud' | undefined): void {
    const provider = this.find(id)
    if (!provider || auth !== authOf(provider)) return
    for (const cipher of [provider.apiKey, provider.headers]) if (cipher) this.#secrets.forget(cipher)
    if (provider.kind === 'builtin' && provider.config.addedModels.length > 0) {
      this.#save({ ...provider, apiKey: null, config: { addedModels: provider.config.addedModels } })
      return
    }
    this.#repo.remove(id)
    this.#changed(id)
  }

  customInfo(id: string): CustomProviderInfo {
    const provider = this.find(id)
    if (provider?.kind !== 'custom') throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_provider')
    const headers = provider.headers && this.#secrets.known(provider.headers)
    return {
      ...provider.config,
      id,
      hasApiKey: provider.apiKey !== null,
      ...(provider.headers && { hasHeaders: true }),
      headerNames: headers ? Object.keys(parseHeaders(headers)) : [],
    }
  }

  /**
   * Creates or replaces a custom provider and gives its id. A key or headers that are left out stay as they were, unless
   * the address leads to another server: they were given to the old one.
   */
  async upsertCustom({ id = `custom-${crypto.randomUUID()}`, apiKey, headers, ...config }: CustomProvider): Promise<string> {
    if (knownProvider(id) || isCloud(id)) throw new RpcError(RpcErrorCodes.invalidParams, 'provider_id_taken')
    const newKey = apiKey === undefined ? undefined : await this.#secrets.encrypt(apiKey)
    const newHeaders = headers && Object.keys(headers).length > 0 ? await this.#secrets.encrypt(JSON.stringify(headers)) : undefined
    const saved = this.find(id)
    const old = saved?.kind === 'custom' && new URL(saved.config.baseUrl).origin === new URL(config.baseUrl).origin ? saved : undefined
    this.#save({
      id,
      kind: 'custom',
      config,
      apiKey: newKey ?? old?.apiKey ?? null,
      headers: headers ? newHeaders ?? null : old?.headers ?? null,
    })
    return id
  }

  #builtin(id: string): StoredBuiltinProvider {
    const provider = this.find(id)
    return provider?.kind === 'builtin' ? provider : { id, kind: 'builtin', config: { addedModels: [] }, apiKey: null, headers: null }
  }

  #save(provider: StoredProvider): void {
    this.#repo.save(provider)
    this.#changed(provider.id)
  }

  #changed(id: string): void {
    this.#known.delete(id)
    this.#endpoints.delete(id)
    this.#changes.fire(id)
    this.#brain.emit('providers.changed', {})
  }

  /** An owner that can't tell has nothing to offer, which is no reason to show no providers. */
  async #detectKeys(): Promise<ReadonlySet<string>> {
    return new Set(await this.#brain.host.env.detect().catch(() => []))
  }
}

const isCloud = (id: string): boolean => cloudProviders.some((cloud) => cloud.id === id)

function authOf(provider: StoredProvider): 'apiKey' | 'cloud' | undefined {
  if (provider.kind === 'custom') return undefined
  return provider.config.cloud ? 'cloud' : 'apiKey'
}

/** What may be shown again of a cloud's account, and what may not. */
function splitCredentials(credentials: CloudCredentials): { config: CloudConfig; secret: string } {
  switch (credentials.providerId) {
    case 'amazon-bedrock': {
      const { auth: { kind: mode, ...keys }, ...config } = credentials
      if (mode !== 'keys') break
      return { config: { ...config, mode }, secret: JSON.stringify(keys) }
    }
    case 'azure': {
      const { apiKey: secret, ...config } = credentials
      return { config, secret }
    }
    case 'google-vertex': {
      const { auth, ...config } = credentials
      if (auth.kind !== 'serviceAccount') break
      return { config: { ...config, mode: auth.kind }, secret: auth.serviceAccountJson }
    }
    case 'cloudflare-workers-ai':
    case 'cloudflare-ai-gateway': {
      const { apiToken: secret, ...config } = credentials
      return { config, secret }
    }
  }
  throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_provider')
}

const customEntry = ({ name, baseUrl, models }: { name: string; baseUrl: string; models: readonly unknown[] }) =>
  ({ name, baseUrl, modelCount: models.length })

/** These were once signed in with a subscription, which their vendors no longer allow. */
const retired = new Set(['openai-codex', 'github-copilot'])

function requireKnown(id: string): KnownProvider {
  const known = knownProvider(id)
  if (known) return known
  throw new RpcError(RpcErrorCodes.invalidParams, retired.has(id) ? 'subscription_unsupported' : 'unknown_provider')
}

/** Only `upsertCustom` writes them. */
const parseHeaders = (text: string): Record<string, string> => JSON.parse(text) as Record<string, string>
