import * as z from 'zod'

import type { ModelEndpoint } from './adapter.ts'
import { failureOfStatus, modelFailure, ModelFailure } from './failure.ts'
import { modelFetch } from './modelFetch.ts'

/** How a provider is asked for pictures. */
export type ImageProtocol = 'openai-images' | 'google-images' | 'openrouter-images'

export interface ImageRequest {
  readonly model: string
  readonly prompt: string
  /** Such as 1024x1024, where the model lets one choose. */
  readonly size?: string | undefined
}

/** Room for a few large pictures in Base64. */
const MAX_ANSWER_BYTES = 64 * 1024 * 1024

/** Has a model draw. Fails with a `ModelFailure`, or with the signal's reason when that aborts. */
export async function generateImages(endpoint: Omit<ModelEndpoint, 'api'>, protocol: ImageProtocol, request: ImageRequest, signal: AbortSignal): Promise<Buffer[]> {
  const { path, body, key, answer } = protocols[protocol](request)
  const { apiKey, baseUrl, headers } = endpoint
  try {
    const response = await modelFetch(`${baseUrl.replace(/\/+$/, '')}/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(apiKey && (key ? { [key]: apiKey } : { authorization: `Bearer ${apiKey}` })), ...headers },
      body: JSON.stringify(body),
      signal,
    }, MAX_ANSWER_BYTES)
    if (!response.ok) throw failureOfStatus(response.status, await response.text(), response.headers.get('retry-after') ?? undefined)
    const images = answer.safeParse(await response.json()).data ?? []
    if (images.length === 0) throw new ModelFailure('provider_rejected', 'The answer holds no image')
    return images.map((data) => Buffer.from(data, 'base64'))
  } catch (error) {
    signal.throwIfAborted()
    throw error instanceof SyntaxError ? new ModelFailure('provider_error', error.message) : modelFailure(error)
  }
}

interface Asked {
  path: string
  body: object
  /** The header for the key, when it isn't the usual one. */
  key?: string
  /** Finds the pictures in the answer, in Base64. */
  answer: z.ZodType<string[]>
}

const isText = (text: string | undefined): text is string => text !== undefined

const protocols: Readonly<Record<ImageProtocol, (request: ImageRequest) => Asked>> = {
  'openai-images': ({ model, prompt, size }) => ({
    path: 'images/generations',
    // Newer models always answer with the picture itself and refuse to be asked for it.
    body: { model, prompt, n: 1, ...(size && { size }), ...(!model.startsWith('gpt-image') && { response_format: 'b64_json' }) },
    answer: z.object({ data: z.array(z.object({ b64_json: z.string().optional() })) }).transform(({ data }) => data.map((image) => image.b64_json).filter(isText)),
  }),
  'google-images': ({ model, prompt }) => ({
    path: `models/${encodeURIComponent(model)}:generateContent`,
    key: 'x-goog-api-key',
    body: { contents: [{ role: 'user', parts: [{ text: prompt }] }], generationConfig: { responseModalities: ['TEXT', 'IMAGE'] } },
    answer: z
      .object({ candidates: z.array(z.object({ content: z.object({ parts: z.array(z.object({ inlineData: z.object({ data: z.string() }).optional() })) }) })) })
      .transform(({ candidates }) => candidates.flatMap(({ content }) => content.parts.map((part) => part.inlineData?.data).filter(isText))),
  }),
  'openrouter-images': ({ model, prompt }) => ({
    path: 'chat/completions',
    body: { model, messages: [{ role: 'user', content: prompt }], modalities: ['image', 'text'] },
    answer: z
      .object({ choices: z.array(z.object({ message: z.object({ images: z.array(z.object({ image_url: z.object({ url: z.string() }) })).default([]) }) })) })
      .transform(({ choices }) => choices.flatMap(({ message }) => message.images.map(({ image_url: { url } }) => /^data:image\/[\w.+-]+;base64,(.+)$/s.exec(url)?.[1]).filter(isText))),
  }),
}
