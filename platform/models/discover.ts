import * as z from 'zod'

import type { ModelEndpoint } from './adapter.ts'
import { failureOfStatus, modelFailure, ModelFailure } from './failure.ts'

/** Asks an endpoint for the ids of its models. Fails with a `ModelFailure`, or with the signal's reason when that aborts. */
export async function listModelIds(endpoint: ModelEndpoint, signal: AbortSignal): Promise<string[]> {
  const { query = '', headers } = requests[endpoint.api](endpoint.apiKey)
  try {
    const response = await (endpoint.fetch ?? fetch)(`${endpoint.baseUrl.replace(/\/+$/, '')}/models${query}`, {
      headers: { accept: 'application/json', ...headers, ...endpoint.headers },
      signal,
    })
    if (!response.ok) throw failureOfStatus(response.status, await response.text())
    const list = listSchema.safeParse(await response.json())
    if (!list.success) throw new ModelFailure('provider_error', 'The list of models cannot be read')
    return [...new Set(list.data)]
  } catch (error) {
    signal.throwIfAborted()
    throw error instanceof SyntaxError ? new ModelFailure('provider_error', error.message) : modelFailure(error)
  }
}

const id = z.string().min(1)
const listSchema = z.union([
  z.object({ data: z.array(z.object({ id })) }).transform(({ data }) => data.map((model) => model.id)),
  z.object({ models: z.array(z.object({ name: id })) }).transform(({ models }) => models.map(({ name }) => name.replace(/^models\//, ''))),
])

interface ListRequest {
  readonly query?: string
  readonly headers: Record<string, string>
}

const bearer = (key: string | undefined): ListRequest => ({ headers: key ? { authorization: `Bearer ${key}` } : {} })

const requests: Record<ModelEndpoint['api'], (key: string | undefined) => ListRequest> = {
  'openai-completions': bearer,
  'openai-responses': bearer,
  'anthropic-messages': (key) => ({ query: '?limit=1000', headers: { 'anthropic-version': '2023-06-01', ...(key && { 'x-api-key': key }) } }),
  'google-generative-ai': (key) => ({ query: '?pageSize=1000', headers: { ...(key && { 'x-goog-api-key': key }) } }),
}
