/*
 * Tests `streamModel` and `listOfferedModels` over real HTTP: whole replies, tool calls, refusals,
 * redirects, oversized answers and aborts. One model server is shared by the file; a test sets
 * `server.answer` before it asks and may read `server.requests` afterwards, so the tests must not
 * run at the same time. Where the raw response matters, a test starts a server of its own with
 * `startServer`, and `await using` closes it even when an expectation fails.
 */
import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setImmediate } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'

import { startModelServer, testModel, type ModelServer, type Reply } from '../../test/modelServer.ts'
import { listOfferedModels } from './discover.ts'
import { userText } from './message.ts'
import type { ModelApi } from './providers.ts'
import { streamModel, type ModelPiece, type ModelRequest } from './stream.ts'

let server: ModelServer
beforeAll(async () => {
  server = await startModelServer()
})
afterAll(() => server[Symbol.asyncDispose]())

/**
 * Fields in `change` replace the defaults whole: a test that gives a `provider` must give its
 * `api` and address too. The slash at the end of the default address checks that such an address
 * works.
 */
const ask = (change: Partial<ModelRequest> = {}): AsyncIterable<ModelPiece> =>
  streamModel({
    provider: { api: 'openai-completions', baseUrl: `${server.baseUrl}/` },
    model: testModel,
    messages: [{ role: 'system', text: 'Be brief.' }, userText('Hello there')],
    signal: new AbortController().signal,
    ...change,
  })

async function collect(pieces: AsyncIterable<ModelPiece>): Promise<ModelPiece[]> {
  const all: ModelPiece[] = []
  for await (const piece of pieces) all.push(piece)
  return all
}

async function startServer(answer: RequestListener): Promise<{ port: number } & AsyncDisposable> {
  const listener = createServer(answer).listen(0)
  await once(listener, 'listening')
  return {
    port: (listener.address() as AddressInfo).port,
    async [Symbol.asyncDispose]() {
      // `close` calls back only when no connection is left, and an endless response would keep one
      // open, so they are cut first.
      listener.closeAllConnections()
      await new Promise((resolve) => listener.close(resolve))
    },
  }
}

test('a reply comes piece by piece and whole at the end', async () => {
  server.answer = () => ['Good ', 'day']
  expect(await collect(ask())).toEqual([
    { type: 'text', text: 'Good ' },
    { type: 'text', text: 'day' },
    {
      type: 'end',
      message: { role: 'assistant', content: [{ type: 'text', text: 'Good day' }] },
      stopReason: 'stop',
      usage: { input: 12, output: 5, cacheRead: 0, cacheWrite: 0 },
    },
  ])
  expect(server.requests.at(-1)?.messages).toEqual([
    { role: 'system', content: 'Be brief.' },
    { role: 'user', content: 'Hello there' },
  ])
})

test('tools are offered, called and answered', async () => {
  server.answer = () => [{ tool: 'look_up', input: { word: 'tide' } }]
  const tools = [{ name: 'look_up', description: 'Looks a word up', parameters: { type: 'object', properties: { word: { type: 'string' } } } }]
  const end = (await collect(ask({ tools }))).at(-1)
  // Throws rather than expects, because this also narrows the type for the lines below.
  if (end?.type !== 'end') throw new Error('No end')
  expect(end.stopReason).toBe('tools')
  const [call] = end.message.content
  if (call?.type !== 'toolCall') throw new Error('No call')
  expect(call).toMatchObject({ name: 'look_up', input: { word: 'tide' } })

  server.answer = () => ['Water']
  // The model's own message goes back unchanged, followed by the tool's answer with the same call
  // id; this is the second half of a tool round.
  await collect(ask({
    tools,
    messages: [userText('Tide?'), end.message, { role: 'tool', callId: call.id, name: call.name, content: [{ type: 'text', text: 'Moon' }], isError: false }],
  }))
  expect(server.requests.at(-1)?.messages.at(-1)).toMatchObject({ role: 'tool', tool_call_id: call.id, content: 'Moon' })
})

/**
 * Status alone doesn't settle the reason: 429 stands for both a rate limit and an empty account,
 * told apart by the message. In the row with 150000 + 64000, the prompt alone would fit into
 * 200000, but the sum of 214000 does not, and that counts as `context_overflow` too.
 */
const refusals: [string, Reply, string][] = [
  ['a wrong key', { status: 401, message: 'No such key' }, 'auth_failed'],
  ['too many requests', { status: 429, message: 'Slow down' }, 'rate_limited'],
  ['an empty account', { status: 429, message: 'insufficient_quota' }, 'quota_exhausted'],
  ['too long a prompt', { status: 400, message: 'This exceeds the maximum context length of 8192 tokens' }, 'context_overflow'],
  ['too little room for the reply', { status: 400, message: 'input length and `max_tokens` exceed context limit: 150000 + 64000 > 200000' }, 'context_overflow'],
  ['an unknown model', { status: 404, message: 'No such model' }, 'provider_rejected'],
  ['a busy server', { status: 503, message: 'Later' }, 'provider_overloaded'],
]
test.each(refusals)('%s gives its reason', async (_, reply, reason) => {
  server.answer = () => reply
  await expect(collect(ask())).rejects.toMatchObject({ name: 'ModelFailure', reason })
})

test('a server that cannot be reached and a reply that breaks off are faults of the network', async () => {
  await expect(collect(ask({ provider: { api: 'openai-completions', baseUrl: 'http://127.0.0.1:9/v1' } }))).rejects.toMatchObject({ reason: 'network' })
  // This fault comes after a first piece, so it has to surface while the reply is being read.
  server.answer = async function* () {
    yield 'Half a '
    throw new Error('The server falls over')
  }
  await expect(collect(ask())).rejects.toMatchObject({ reason: 'network' })
})

const apis: ModelApi[] = ['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai']
test.each(apis)('%s takes no other page for a reply, and its key to no other server', async (api) => {
  const askedElsewhere: IncomingHttpHeaders[] = []
  // Stands for the server that must not be reached, and notes the headers of any request that gets
  // there.
  await using elsewhere = await startServer((request, response) => {
    askedElsewhere.push(request.headers)
    response.end()
  })
  await using page = await startServer((request, response) => {
    if (request.url?.startsWith('/page')) response.writeHead(200, { 'content-type': 'text/html' }).end('<html>Please log in</html>')
    else response.writeHead(307, { location: `http://${request.url?.startsWith('/host') ? 'localhost' : '127.0.0.1'}:${elsewhere.port}/` }).end()
  })
  const provider = (path: string) => ({ api, baseUrl: `http://127.0.0.1:${page.port}${path}`, apiKey: 'secret-key' })
  await expect(collect(ask({ provider: provider('/page') }))).rejects.toMatchObject({ reason: 'provider_error' })
  for (const moved of ['/host', '/port']) {
    await expect(collect(ask({ provider: provider(moved) }))).rejects.toMatchObject({ reason: 'provider_rejected' })
    await expect(listOfferedModels(provider(moved), new AbortController().signal)).rejects.toMatchObject({ reason: 'provider_rejected' })
  }
  // The rejections alone would not show this: no request may have gone out before the redirect was
  // refused.
  expect(askedElsewhere).toEqual([])
})

test('a reply far longer than any model writes is cut off before anybody has to store it', async () => {
  // That makes 20 × 300,000 = 6,000,000 characters, far below the default limit of `modelFetch`,
  // so a tighter one has to stop it.
  server.answer = () => Array.from({ length: 20 }, () => 'x'.repeat(300_000))
  await expect(collect(ask())).rejects.toMatchObject({ reason: 'provider_error' })

  // The arguments of a single call, which a client gives only when they are whole.
  let sent = 0
  await using endless = await startServer(async (_, response) => {
    // The same `index` each time makes all fragments part of one call.
    const send = (call: object) => response.write(`data: ${JSON.stringify({ choices: [{ delta: { tool_calls: [{ index: 0, ...call }] } }] })}\n\n`)
    // Opens a JSON string that is never closed, so the arguments never become whole and no piece
    // can be given out.
    send({ id: 'call', type: 'function', function: { name: 'write', arguments: '{"text":"' } })
    // Ends only when the client drops the connection, so giving up must also close the response.
    while (!response.destroyed) {
      send({ function: { arguments: 'x'.repeat(100_000) } })
      sent += 100_000
      // The promise version of `setImmediate`: without this turn of the event loop the data would
      // not go out, and `destroyed` could never change.
      await setImmediate()
    }
  })
  const provider = { api: 'openai-completions', baseUrl: `http://127.0.0.1:${endless.port}` } as const
  await expect(collect(ask({ provider }))).rejects.toMatchObject({ reason: 'provider_error' })
  // `sent` counts what the server wrote, which may run ahead of what the client has read; hence
  // the generous bound.
  expect(sent).toBeLessThan(50_000_000)
})

test('an abort ends a reply at once with its own reason', async () => {
  server.answer = async function* () {
    yield 'First'
    // Never settles, so nothing but the abort can end this reply.
    await new Promise(() => {})
  }
  const stop = new AbortController()
  const reason = new Error('Enough')
  const reading = (async () => {
    // Aborts from inside the loop, with the first piece in hand; the next step of the loop must
    // then throw.
    for await (const piece of ask({ signal: stop.signal })) if (piece.type === 'text') stop.abort(reason)
  })()
  // `toBe` asks for the very same error object, not a `ModelFailure` around it.
  await expect(reading).rejects.toBe(reason)
})

test('an endpoint tells which models it has, within reason', async () => {
  const { signal } = new AbortController()
  await using endless = await startServer(({ url }, response) => {
    // Two sizes of trouble: an id of 1000 characters in an answer of normal size, or one that
    // makes the answer itself 20 MB long.
    const id = 'x'.repeat(url?.startsWith('/long') ? 1000 : 20_000_000)
    response.setHeader('content-type', 'application/json').end(JSON.stringify({ data: [{ id }, { id: 'short', display_name: 'x'.repeat(1000) }] }))
  })
  const list = (path: string) => listOfferedModels({ api: 'openai-completions', baseUrl: `http://127.0.0.1:${endless.port}${path}` }, signal)
  // An overlong id drops its model, as a shortened id would no longer name it; an overlong name is
  // merely cut, here from 1000 to 200 characters.
  expect(await list('/long')).toEqual([{ id: 'short', name: 'x'.repeat(200) }])
  // Here the answer as a whole is too large, so the listing fails instead of leaving one model
  // out.
  await expect(list('/endless')).rejects.toMatchObject({ reason: 'provider_error' })
  expect(await listOfferedModels({ api: 'openai-completions', baseUrl: server.baseUrl }, signal)).toEqual([{ id: testModel }])
  await expect(listOfferedModels({ api: 'openai-completions', baseUrl: `${server.baseUrl}/elsewhere` }, signal)).rejects.toMatchObject({ reason: 'provider_rejected' })
})
