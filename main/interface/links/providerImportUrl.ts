import { parseProviderImportEndpoint } from '#contract/providers/endpoint.ts'
import { type ProviderImportIntent, ProviderImportIntentSchema, ProviderImportRequestSchema } from '#contract/providers/import.ts'

const MAX_LENGTH = 16_384
const MAX_ENDPOINT_LENGTH = 2048
const KEYS = ['name', 'chat', 'anthropic', 'gemini', 'models', 'model', 'scope', 'key']
/** Of several endpoints the first is taken. */
const APIS = [
  ['chat', 'openai-completions'],
  ['anthropic', 'anthropic-messages'],
  ['gemini', 'google-generative-ai'],
] as const

/**
 * The end of the path is part of the pattern, so `provider/importer` does not match. A fragment
 * does match here, and `readQuery` then refuses it.
 */
export const isProviderImportUrl = (text: string): boolean => /^veskbot:\/\/provider\/import(?:[?#]|$)/i.test(text)

/** Another application's offer of a model provider. Whatever is wrong with it, the person only hears that it was refused. */
export function parseProviderImportUrl(text: string): ProviderImportIntent {
  const query = readQuery(text)
  if (!query) return { status: 'refused' }
  const request = ProviderImportRequestSchema.safeParse(requestOf(query))
  if (request.success) return { status: 'review', request: request.data }
  const named = ProviderImportIntentSchema.safeParse({ status: 'refused', name: query.get('name') })
  return named.success ? named.data : { status: 'refused' }
}

function readQuery(text: string): Map<string, string> | undefined {
  // This looks at the text before `URL.parse`, which would drop tabs and line breaks silently. A
  // percent sign needs two hex digits after it, since the query decoder would otherwise let it
  // through as it stands.
  const isPlain = isProviderImportUrl(text) && text.length <= MAX_LENGTH && !/[\s\\#\p{Cc}\p{Cf}]|%(?![\da-f]{2})/iu.test(text)
  const url = isPlain ? URL.parse(text) : null
  if (!url) return undefined
  const query = new Map<string, string>()
  for (const [key, value] of url.searchParams) {
    // Bytes that are not UTF-8 decode to U+FFFD, as `%FF` does, so that character marks a broken
    // value.
    if (!KEYS.includes(key) || query.has(key) || value.includes('\uFFFD')) return undefined
    query.set(key, value)
  }
  return query
}

/** Nothing when one of the endpoints is refused: an offer is taken as a whole or not at all. */
function requestOf(query: ReadonlyMap<string, string>): object | undefined {
  const endpoints = APIS.flatMap(([key, api]) => {
    const address = query.get(key)
    if (address === undefined) return []
    return [{ api, baseUrl: address.length <= MAX_ENDPOINT_LENGTH ? parseProviderImportEndpoint(address, api)?.href : undefined }]
  })
  // With no endpoint at all this passes, and the request goes to the schema without `api` and
  // `baseUrl`.
  if (endpoints.some(({ baseUrl }) => baseUrl === undefined)) return undefined
  const [name, model, models, key] = ['name', 'model', 'models', 'key'].map((one) => query.get(one))
  return {
    ...endpoints[0],
    name,
    model,
    models: models === undefined ? [model] : [...new Set(models.split(','))],
    scope: query.get('scope') ?? 'default',
    ...(key !== undefined && { key }),
  }
}
