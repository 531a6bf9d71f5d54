/*
 * Replays recorded event streams of four protocols through `streamModel` and expects the same
 * pieces from each. The recordings are split by scenario when the module loads; the test then puts
 * one at a time into the shared `answer`, which the server sends to whoever asks next. `read`
 * gathers the pieces and a possible error into one list, which is compared with `expected`.
 */
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'

import { userText } from './message.ts'
import type { ModelApi } from './providers.ts'
import { streamModel, type ModelPiece } from './stream.ts'

const apis: ModelApi[] = ['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai']

/** What a server of each protocol sends, by what happens in it. */
const recordings = new Map(apis.map((api) => {
  // Each scenario starts with a comment line such as `: too long`. The group in the pattern keeps
  // the names, so the split gives [before, name, body, name, body]; `slice(1)` drops what stands
  // before the first name.
  const parts = readFileSync(new URL(`recordings/${api}.sse`, import.meta.url), 'utf8').split(/^: (.*)\n\n/m).slice(1)
  // Names now lie at even places, each with its body right after it; odd places add nothing of
  // their own.
  return [api, new Map(parts.flatMap((name, index) => (index % 2 === 0 ? [[name, parts[index + 1] ?? '']] : [])))] as const
}))

let answer: { status: number; headers?: Record<string, string>; body: string }
/**
 * The headers of `answer` come last, so a refusal can replace the event stream's content type with
 * JSON.
 */
const server = createServer((_, response) => response.writeHead(answer.status, { 'content-type': 'text/event-stream', ...answer.headers }).end(answer.body))
beforeAll(() => once(server.listen(0), 'listening'))
afterAll(() => void server.close())

/** The pieces of a reply without what only its provider understands, and why it failed if it did. */
async function read(api: ModelApi): Promise<unknown[]> {
  const pieces: unknown[] = []
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const tools = [{ name: 'look_up', description: 'Looks a word up', parameters: { type: 'object', properties: { word: { type: 'string' } } } }]
  try {
    for await (const piece of streamModel({ provider: { api, baseUrl, apiKey: 'key' }, model: 'a-model', tools, messages: [userText('Hello')], signal: new AbortController().signal })) {
      pieces.push(plain(piece))
    }
  } catch (error) {
    // The error becomes the last item, so a reply that breaks off is checked for its earlier
    // pieces too.
    pieces.push(error)
  }
  return pieces
}

/** One protocol gives calls no id. */
const plain = (piece: ModelPiece): unknown =>
  JSON.parse(JSON.stringify(piece, (key, value: unknown) => (key === 'notes' ? undefined : key === 'id' ? 'id' : value)))

const text = (...texts: string[]) => texts.map((part) => ({ type: 'text', text: part }))
const thinking = (...texts: string[]) => texts.map((part) => ({ type: 'thinking', text: part }))
const call = (word: string) => ({ type: 'toolCall', id: 'id', name: 'look_up', input: { word } })
/**
 * Token counts are fixed here, so the recordings of every protocol must come out as the same four
 * numbers.
 */
const end = (stopReason: string, ...content: object[]) =>
  ({ type: 'end', stopReason, message: { role: 'assistant', content }, usage: { input: 12, output: 5, cacheRead: 4, cacheWrite: 0 } })
/**
 * Each call comes as a piece of its own, and once more in the message of the end.
 */
const called = (...calls: object[]) => [...calls.map((made) => ({ type: 'toolCall', call: made })), end('tools', ...calls)]
const failure = (reason: string) => expect.objectContaining({ name: 'ModelFailure', reason })
const unreadable = { type: 'toolCall', id: 'id', name: 'look_up', input: {}, inputError: expect.stringContaining('JSON') }

const expected: Record<string, unknown[]> = {
  'text': [...text('Hello', ' there'), end('stop', ...text('Hello there'))],
  'thinking': [...thinking('A gre', 'eting'), ...text('Hello'), end('stop', ...thinking('A greeting'), ...text('Hello'))],
  'parallel calls': called(call('tide'), call('moon')),
  'malformed arguments': called(unreadable),
  'refusal': [end('refused')],
  'refusal in words': [...text('I can\'t help with that.'), end('refused', ...text('I can\'t help with that.'))],
  'too long': [...text('Hello'), end('length', ...text('Hello'))],
  'cut off': [...text('Hel'), failure('network')],
  'overloaded': [failure('provider_overloaded')],
}

test.each(apis)('%s tells the same story as the other protocols', async (api) => {
  for (const [name, pieces] of Object.entries(expected)) {
    // Recorded failures have status 200 as well, so `overloaded` has to be recognised from the
    // stream itself.
    answer = { status: 200, body: recordings.get(api)?.get(name) ?? '' }
    // This one never shows arguments that can't be read; the request may be made again.
    const isHidden = api === 'google-generative-ai' && name === 'malformed arguments'
    expect(await read(api), name).toEqual(isHidden ? [expect.objectContaining({ reason: 'provider_error', retryAfterMs: 0 })] : pieces)
  }
  // A refusal by status: the 7 seconds of the header must arrive as 7000 milliseconds.
  answer = { status: 429, headers: { 'retry-after': '7', 'content-type': 'application/json' }, body: '{"error":{"message":"Too many requests"}}' }
  expect(await read(api)).toEqual([expect.objectContaining({ reason: 'rate_limited', retryAfterMs: 7000 })])
})
