/*
 * Runs `generateImages` against a real HTTP server on the loopback address, once for each
 * protocol. A row gives the path and key header that the request must have, and an answer with the
 * same Base64 picture in that protocol's own place. The first draw must decode it; the second,
 * after `isEmpty` is set, must fail.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'

import { expect, onTestFinished, test } from 'vitest'

import { generateImages, type ImageProtocol } from './images.ts'

const data = Buffer.from('picture').toString('base64')

test.each<[ImageProtocol, string, string, unknown]>([
  ['openai-images', '/v1/images/generations', 'authorization', { data: [{ b64_json: data }] }],
  ['google-images', '/v1/models/brush:generateContent', 'x-goog-api-key', { candidates: [{ content: { parts: [{ text: 'Here' }, { inlineData: { mimeType: 'image/png', data } }] } }] }],
  ['openrouter-images', '/v1/chat/completions', 'authorization', { choices: [{ message: { content: '', images: [{ image_url: { url: `data:image/png;base64,${data}` } }] } }] }],
])('%s: a picture is asked for and found in the answer', async (protocol, path, header, answer) => {
  let isEmpty = false
  const heard: unknown[] = []
  const server = createServer((request, response) => {
    void json(request).then((body) => {
      heard.push([request.url, request.headers[header], JSON.stringify(body).includes('A boat')])
      response.end(JSON.stringify(isEmpty ? { error: 'no' } : answer))
    })
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  // The slash at the end must be dropped before the path is joined, or `heard` would show
  // `/v1//images/generations`.
  const endpoint = { baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/`, apiKey: 'key' }
  const draw = () => generateImages(endpoint, protocol, { model: 'brush', prompt: 'A boat' }, AbortSignal.timeout(10_000))
  expect((await draw()).map(String)).toEqual(['picture'])
  expect(heard).toEqual([[path, header === 'authorization' ? 'Bearer key' : 'key', true]])
  // The error comes with status 200, so only the missing picture can make this draw fail.
  isEmpty = true
  await expect(draw()).rejects.toMatchObject({ reason: 'provider_rejected' })
})
