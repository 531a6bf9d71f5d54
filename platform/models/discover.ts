/*
 * Asks the `/models` address of an endpoint once and turns the answer into a flat list of ids and
 * names. The API decides the query and the key's header through `requests`, but `listSchema` tells
 * the two kinds of answer apart by shape alone. An unreadable list, a refusal and a broken
 * connection all leave as a `ModelFailure`.
 */
import * as z from 'zod'

import type { ModelEndpoint } from './adapter.ts'
import { failureOfStatus, modelFailure, ModelFailure } from './failure.ts'
import { modelFetch } from './modelFetch.ts'

/** Several times the longest list of any provider. */
const MAX_LIST_BYTES = 8 * 1024 * 1024
/** A longer one names no model, and every page that lists the others would have to carry it. */
const MAX_NAME = 200

export interface OfferedModel {
  readonly id: string
  readonly name?: string | undefined
}

/** Asks an endpoint for its models. Fails with a `ModelFailure`, or with the signal's reason when that aborts. */
export async function listOfferedModels(endpoint: ModelEndpoint, signal: AbortSignal): Promise<OfferedModel[]> {
  const { query = '', headers } = requests[endpoint.api](endpoint.apiKey)
  try {
    const response = await modelFetch(`${endpoint.baseUrl.replace(/\/+$/, '')}/models${query}`, {
      headers: { accept: 'application/json', ...headers, ...endpoint.headers },
      signal,
    }, MAX_LIST_BYTES)
    if (!response.ok) throw failureOfStatus(response.status, await response.text())
    const list = listSchema.safeParse(await response.json())
    if (!list.success) throw new ModelFailure('provider_error', 'The list of models cannot be read')
    // An id is dropped rather than cut, since a shortened one would name no model: 200 characters
    // pass, 201 do not. Of repeated ids the first gives the place and the last the content.
    return [...new Map(list.data.filter(({ id }) => id.length <= MAX_NAME).map((model) => [model.id, shorten(model)])).values()]
  } catch (error) {
    // This comes first because an abort also makes the request fail, and `modelFailure` could
    // report that as a fault of the network.
    signal.throwIfAborted()
    throw error instanceof SyntaxError ? new ModelFailure('provider_error', error.message) : modelFailure(error)
  }
}

const shorten = ({ id, name }: OfferedModel): OfferedModel => ({ id, name: name?.slice(0, MAX_NAME) })

const text = z.string().min(1)
/**
 * A `display_name` of the wrong kind only loses the name, but an empty id fails the whole list. In
 * the second shape `models/gemini-x` becomes `gemini-x`, and a model that states no methods is
 * kept.
 */
const listSchema = z.union([
  z
    .object({ data: z.array(z.object({ id: text, display_name: text.optional().catch(undefined) })) })
    .transform(({ data }): OfferedModel[] => data.map((model) => ({ id: model.id, name: model.display_name }))),
  z
    .object({ models: z.array(z.object({ name: text, displayName: text.optional(), supportedGenerationMethods: z.array(text).optional() })) })
    .transform(({ models }): OfferedModel[] =>
      models
        .filter(({ supportedGenerationMethods: methods }) => methods?.includes('generateContent') ?? true)
        .map(({ name, displayName }) => ({ id: name.replace(/^models\//, ''), name: displayName }))),
])

interface ListRequest {
  readonly query?: string
  readonly headers: Record<string, string>
}

/**
 * Without a key no header is sent, rather than one that reads `Bearer undefined`.
 */
const bearer = (key: string | undefined): ListRequest => ({ headers: key ? { authorization: `Bearer ${key}` } : {} })

/**
 * A `query` is appended as it stands, so it brings its own question mark. The large page sizes
 * matter because no further page is requested.
 */
const requests: Record<ModelEndpoint['api'], (key: string | undefined) => ListRequest> = {
  'openai-completions': bearer,
  'openai-responses': bearer,
  'anthropic-messages': (key) => ({ query: '?limit=1000', headers: { 'anthropic-version': '2023-06-01', ...(key && { 'x-api-key': key }) } }),
  // Its lists need a signature too; nobody asks for them.
  'bedrock-converse': bearer,
  'google-generative-ai': (key) => ({ query: '?pageSize=1000', headers: { ...(key && { 'x-goog-api-key': key }) } }),
}
