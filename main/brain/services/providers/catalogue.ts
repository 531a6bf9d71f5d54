/*
 * Joins known, cloud and local providers into one sorted list of entries in the same shape. The
 * source decides how a provider is set up: with an API key, a cloud account or an endpoint of
 * one's own. Model counts come from the loaded catalogue, except for local servers, which start at
 * 0.
 */
import { providerFamily, providerPlan } from '#contract/providers/families.ts'
import type { Provider } from '#contract/providers/provider.ts'
import { loadKnownModels } from '#platform/models/catalogue.ts'
import { cloudProviders } from '#platform/models/cloud.ts'
import { knownProviders } from '#platform/models/providers.ts'

/** What is known of a provider before the person sets it up. */
export type CatalogueEntry = Pick<Provider, 'id' | 'name' | 'group' | 'auth' | 'modelCount' | 'baseUrl' | 'envVarName' | 'available'>

/** Every provider that can be set up, by name. */
export async function listProviderCatalog(): Promise<CatalogueEntry[]> {
  const models = await loadKnownModels()
  // A family's name comes before a plan's, and both before the provider's own. A plan is put under
  // 'other' without asking groupOf, and envVarName is left out where no key name is known.
  const entries: CatalogueEntry[] = [
    ...knownProviders.map(({ id, name, baseUrl, keyNames }) => ({
      id,
      name: providerFamily(id)?.name ?? providerPlan(id)?.name ?? name,
      group: providerPlan(id) ? 'other' as const : groupOf(id),
      auth: 'apiKey' as const,
      modelCount: models.get(id)?.length ?? 0,
      baseUrl,
      ...(keyNames[0] && { envVarName: keyNames[0] }),
      available: true,
    })),
    ...cloudProviders.map((entry) => ({ ...entry, auth: 'cloud' as const, modelCount: models.get(entry.id)?.length ?? 0, available: true })),
    ...localProviders.map((entry) => ({ ...entry, group: 'local' as const, auth: 'custom' as const, modelCount: 0, available: true })),
  ]
  return entries.sort((a, b) => collator.compare(a.name, b.name))
}

/** Servers of the person's own; their entries are there before an endpoint is. */
const localProviders = [
  { id: 'tamsel', name: 'Tamsel' },
  { id: 'ollama', name: 'Ollama' },
  { id: 'lmstudio', name: 'LM Studio' },
  { id: 'vllm', name: 'vLLM' },
  { id: 'custom', name: 'Custom' },
]

/**
 * A fixed language keeps the order the same on every system. Plain comparison would put vLLM
 * behind all names that begin with a capital.
 */
const collator = new Intl.Collator('en')

const groups: Readonly<Record<string, readonly string[]>> = {
  common: ['anthropic', 'openai', 'google', 'xai', 'deepseek', 'moonshotai', 'moonshotai-cn', 'minimax', 'minimax-cn', 'mistral', 'meta'],
  gateway: ['openrouter', 'vercel-ai-gateway'],
  fast: ['groq', 'cerebras', 'fireworks', 'huggingface', 'baseten', 'nvidia', 'together'],
}

/**
 * Ids must match exactly: groq gives 'fast', and an id in no list gives 'other', so a new provider
 * needs no entry above.
 */
function groupOf(id: string): Provider['group'] {
  if (groups.common?.includes(id)) return 'common'
  if (groups.gateway?.includes(id)) return 'gateway'
  return groups.fast?.includes(id) ? 'fast' : 'other'
}
