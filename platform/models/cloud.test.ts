/*
 * Sends a greeting through `cloudEndpoint` and `streamModel` for five kinds of cloud account and
 * checks the requests as they reach `fetch`, which a mock replaces. `ask` replays recorded
 * replies, twice over one endpoint, and gives back what was asked. The Amazon test needs a binary
 * reply instead, which it builds with `frame`.
 */
import { createVerify, generateKeyPairSync } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import { afterEach, expect, test, vi } from 'vitest'

import { type CloudAccount, cloudEndpoint } from './cloud.ts'
import { userText } from './message.ts'
import { streamModel } from './stream.ts'

afterEach(() => vi.restoreAllMocks())

/**
 * A recording is parted at lines that begin with a colon and have an empty line after them.
 * Element 1 is what stands between the first such line and the next.
 */
const replyOf = (api: string): string => readFileSync(new URL(`recordings/${api}.sse`, import.meta.url), 'utf8').split(/^: .*\n\n/m)[1] ?? ''

/** Lets a model behind a cloud answer, and gives what was asked for that. */
async function ask(account: CloudAccount, secret: string, model: string): Promise<Request[]> {
  const asked: Request[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    // The copy follows no signal of the caller, so a later abort cannot disturb the tests that
    // read it.
    const request = new Request(address, { ...init, signal: null })
    asked.push(request)
    if (request.url.includes('/token')) return Response.json({ access_token: 'fresh-token', expires_in: 3600 })
    return new Response(replyOf(account.providerId === 'google-vertex' ? 'google-generative-ai' : 'openai-completions'), { headers: { 'content-type': 'text/event-stream' } })
  })
  // Both rounds share one endpoint because a Google token is kept inside its `authorize`; a new
  // endpoint for each would ask for a second token.
  const provider = cloudEndpoint(account, secret)
  for (let time = 0; time < 2; time++) {
    let last: unknown
    for await (const piece of streamModel({ provider, model, messages: [userText('Hello')], signal: new AbortController().signal })) last = piece
    expect(last).toMatchObject({ type: 'end', stopReason: 'stop' })
  }
  return asked
}

// Each row holds the account, the full address, and the header that carries the secret with its
// value. For Azure, `gpt-5` is looked up as `our gpt` and encoded to `our%20gpt`; the slash in
// `a/b` becomes `%2F`, so the id stays one segment of the path.
test.each<[CloudAccount, string, string, string]>([
  [
    { providerId: 'azure', endpoint: 'https://mine.example.com/', apiVersion: '2024-10-21', deployments: { 'gpt-5': 'our gpt' } },
    'https://mine.example.com/openai/deployments/our%20gpt/chat/completions?api-version=2024-10-21', 'api-key', 'secret',
  ],
  [{ providerId: 'cloudflare-workers-ai', accountId: 'a/b' }, 'https://api.cloudflare.com/client/v4/accounts/a%2Fb/ai/v1/chat/completions', 'authorization', 'Bearer secret'],
  [
    { providerId: 'cloudflare-ai-gateway', accountId: 'a', gatewayId: 'g' },
    'https://gateway.ai.cloudflare.com/v1/a/g/compat/chat/completions', 'cf-aig-authorization', 'Bearer secret',
  ],
])('a model of $providerId is reached where the account says', async (account, url, header, value) => {
  const [request] = await ask(account, 'secret', 'gpt-5')
  expect(request?.url).toBe(url)
  expect(request?.headers.get(header)).toBe(value)
})

test('Google lets a service account in with a token that it signs for, and that serves until it runs out', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  // `token_uri` names another host on purpose: the signed assertion must still go to the fixed
  // address in `googleAccess`.
  const file = JSON.stringify({ type: 'service_account', client_email: 'bot@example.com', token_uri: 'https://elsewhere.example.com/token', private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }) })
  // Two rounds make three requests, the token first. An empty `more` proves that the second round
  // used the token again, as 3600 seconds less the margin of 60 have not passed.
  const [token, first, second, ...more] = await ask({ providerId: 'google-vertex', project: 'p', location: 'europe-west1' }, file, 'gemini-2.5-pro')
  expect(more).toEqual([])
  expect(token?.url).toBe('https://oauth2.googleapis.com/token')
  const assertion = new URLSearchParams(await token?.text()).get('assertion') ?? ''
  // The signature covers the first two parts with the dot between them: `h.c.s` gives `h.c` and
  // `s`.
  const [content, signature = ''] = [assertion.slice(0, assertion.lastIndexOf('.')), assertion.split('.')[2]]
  expect(createVerify('RSA-SHA256').update(content).verify(publicKey, signature, 'base64url')).toBe(true)
  for (const request of [first, second]) {
    expect(request?.url).toMatch('https://europe-west1-aiplatform.googleapis.com/v1/projects/p/locations/europe-west1/publishers/google/models/gemini-2.5-pro:streamGenerateContent')
    expect(request?.headers.get('authorization')).toBe('Bearer fresh-token')
  }
})

/** As Amazon frames the pieces of a reply: lengths and checksums around named headers and a text. */
function frame(event: string, content: unknown): Buffer {
  // One byte for the length of the name, the name, a type byte, two bytes for the length of the
  // value, the value. The high byte of that length is fixed at 0, so a value must stay below 256
  // bytes.
  const header = ([name, value]: [string, string]): Buffer =>
    Buffer.concat([Buffer.from([name.length]), Buffer.from(name), Buffer.from([7, 0, value.length]), Buffer.from(value)])
  const headers = Buffer.concat(Object.entries({ ':event-type': event, ':content-type': 'application/json', ':message-type': 'event' }).map(header))
  const body = Buffer.from(JSON.stringify(content))
  const number = (value: number): Buffer => {
    const bytes = Buffer.alloc(4)
    bytes.writeUInt32BE(value)
    return bytes
  }
  // The first number counts the whole frame. Its 16 extra bytes are four numbers of 4 bytes: two
  // lengths and two checksums.
  const prelude = Buffer.concat([number(headers.length + body.length + 16), number(headers.length)])
  // The first checksum covers the two lengths only, the last one everything before it, the first
  // checksum included.
  const message = Buffer.concat([prelude, number(crc32(prelude)), headers, body])
  return Buffer.concat([message, number(crc32(message))])
}

test('Amazon gets each request signed for the region of the account, and its reply is read', async () => {
  let asked: Request | undefined
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    asked = new Request(address, { ...init, signal: null })
    return new Response(Buffer.concat([
      frame('messageStart', { role: 'assistant' }),
      frame('contentBlockDelta', { contentBlockIndex: 0, delta: { text: 'Hi' } }),
      frame('contentBlockStop', { contentBlockIndex: 0 }),
      frame('messageStop', { stopReason: 'end_turn' }),
      frame('metadata', { usage: { inputTokens: 5, outputTokens: 1, totalTokens: 6 } }),
    ]))
  })
  const provider = cloudEndpoint({ providerId: 'amazon-bedrock', region: 'eu-west-1' }, JSON.stringify({ accessKeyId: 'AKID', secretAccessKey: 'hidden', sessionToken: 'token' }))
  const pieces: unknown[] = []
  for await (const piece of streamModel({ provider, model: 'eu.anthropic.claude-x', messages: [userText('Hello')], thinking: 'low', signal: new AbortController().signal })) pieces.push(piece)
  expect(pieces).toMatchObject([{ type: 'text', text: 'Hi' }, { type: 'end', stopReason: 'stop', usage: { input: 5, output: 1 } }])
  expect(asked?.url).toBe('https://bedrock-runtime.eu-west-1.amazonaws.com/model/eu.anthropic.claude-x/converse-stream')
  // The scope of the signature names the key, a day of eight digits, the region and the service;
  // its region must be the one in the host.
  expect(asked?.headers.get('authorization')).toMatch(/^AWS4-HMAC-SHA256 Credential=AKID\/\d{8}\/eu-west-1\/bedrock\/aws4_request, /)
  expect(asked?.headers.get('x-amz-security-token')).toBe('token')
  expect(JSON.stringify(await asked?.json())).toContain('cachePoint')
})
