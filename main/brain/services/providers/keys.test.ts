/*
 * Checks which credentials leave the brain, and for which server. The first test runs real HTTP
 * servers on the loopback address that record what each request carried, and moves one provider
 * between them. The second replaces fetch with one that refuses every key, and looks at what stays
 * saved.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'

import { createDataFolder, startTestBrain } from '../../testBrain.ts'

/** Lists a model, and notes with what it was asked. */
async function startServer(moved?: string): Promise<{ baseUrl: string; seen: string[] } & AsyncDisposable> {
  const seen: string[] = []
  const server = createServer(({ headers }, response) => {
    // Every request adds an entry: 'Bearer the-key blue' with both headers, an empty string with
    // neither. The length therefore counts requests, and the text shows what they carried.
    seen.push([headers.authorization, headers['x-team']].filter(Boolean).join(' '))
    if (moved) response.writeHead(307, { location: moved }).end()
    else response.setHeader('content-type', 'application/json').end('{"data":[{"id":"m"}]}')
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose, so the address can be read only after this.
  await once(server, 'listening')
  return {
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    seen,
    async [Symbol.asyncDispose]() {
      // close waits for open connections, which a client may keep alive.
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

test('a key reaches the server that it was given to and no other, neither after an edit, nor by an offer, nor by a redirect', async () => {
  await using trusted = await startServer()
  await using other = await startServer()
  await using moving = await startServer(`${other.baseUrl}/models`)
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  const { client } = brain
  const provider = { name: 'Mine', api: 'openai-completions' as const, models: [{ id: 'm' }] }
  const secrets = { apiKey: 'the-key', headers: { 'x-team': 'blue' } }
  const list = (providerId: string) => client.call('customProviders.fetchSavedModels', { providerId })
  try {
    const { id } = await client.call('customProviders.upsert', { ...provider, ...secrets, baseUrl: trusted.baseUrl })
    // Names no secrets and changes just the path on the same server, so the saved key and header
    // must stay.
    await client.call('customProviders.upsert', { ...provider, id, baseUrl: `${trusted.baseUrl}/beta` })
    await list(id)
    expect(trusted.seen).toEqual(['Bearer the-key blue'])

    // Has the name of the saved provider but another address. It must become a provider of its
    // own, or its server would get the saved key.
    const offer = { name: 'Mine', baseUrl: other.baseUrl, api: 'openai-completions' as const, model: 'm', models: ['m'], scope: 'default' }
    const staged = await client.call('providerImport.stage', { status: 'review', request: offer })
    if (staged.status !== 'review') return expect.fail('The offer was refused')
    await client.call('providerImport.resolve', { id: staged.id, botIds: staged.initiallySelected })
    const offered = (await client.call('bots.list'))[0]?.modelProvider ?? ''
    expect(offered).not.toBe(id)
    await list(offered)

    await client.call('customProviders.upsert', { ...provider, id, baseUrl: other.baseUrl })
    // Moving to another server without naming the secrets again drops both the key and the header.
    expect(await client.call('customProviders.get', { providerId: id })).toMatchObject({ hasApiKey: false, headerNames: [] })
    await list(id)
    // One empty entry is from the offered provider, the other from the edited one.
    expect(other.seen).toEqual(['', ''])

    // The secrets are given again, since the last edit dropped them.
    await client.call('customProviders.upsert', { ...provider, ...secrets, id, baseUrl: moving.baseUrl })
    await expect(list(id)).rejects.toThrow('provider_rejected')
    expect(moving.seen).toEqual(['Bearer the-key blue'])
    // Still two: the redirect was refused and not followed, not even without the key.
    expect(other.seen).toHaveLength(2)
  } finally {
    await brain.stop()
  }
})

test('a key is tried before it is saved, and one that is refused replaces none', async () => {
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  const { client } = brain
  const asked: (string | null)[] = []
  const request = globalThis.fetch
  globalThis.fetch = async (_, init) => {
    // Keeps the key of each request, to show that the candidate itself was sent.
    asked.push(new Headers(init?.headers).get('authorization'))
    return Response.json({ error: { message: 'No' } }, { status: 401 })
  }
  try {
    await client.call('providers.setApiKey', { providerId: 'openai', apiKey: 'sk-good-0123456789' })
    const test = (candidate: { apiKey: string } | 'environment') => client.call('providers.test', { providerId: 'openai', candidate })
    expect(await test({ apiKey: 'sk-bad' })).toMatchObject({ ok: false, error: 'auth_failed' })
    expect(await test('environment')).toMatchObject({ ok: false, error: 'auth_failed' })
    expect(asked).toContain('Bearer sk-bad')
    // The hint is the end of sk-good-0123456789, so the refused sk-bad has not taken its place.
    expect((await client.call('providers.list')).find(({ id }) => id === 'openai')).toMatchObject({ configured: true, keyHint: '6789' })
  } finally {
    // Put back by hand, as the function was replaced without a spy.
    globalThis.fetch = request
    await brain.stop()
  }
})
