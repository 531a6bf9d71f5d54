import { createServer } from 'node:http'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { startModelServer, testModel } from '../../../test/modelServer.ts'
import { createDataFolder, startTestBrain, type TestBrain } from '../testBrain.ts'

let folder: Awaited<ReturnType<typeof createDataFolder>>
let brain: TestBrain
beforeEach(async () => {
  folder = await createDataFolder()
  brain = await startTestBrain(folder.path)
  return async () => {
    await brain.stop()
    await folder[Symbol.asyncDispose]()
  }
})
afterEach(() => expect(brain.log).toEqual([]))

const entry = async (id: string) => (await brain.client.call('providers.list')).find((provider) => provider.id === id)

test('what the first calls read reaches the page before what the next one changes', async () => {
  const { client } = brain
  const heard: string[] = []
  client.on('bots.changed', () => heard.push('changed'))
  const listed = client.call('bots.list').then((bots) => heard.push(`${bots.length} listed`))
  await Promise.all([listed, client.call('bots.create', { description: 'Late' })])
  expect(heard).toEqual(['1 listed', 'changed'])
})

test('a key is saved, hinted at, used up and forgotten, and never given back', async () => {
  const { client } = brain
  expect(await entry('openai')).toMatchObject({ configured: false, envDetected: true, envVarName: 'OPENAI_API_KEY' })
  await client.call('providers.setApiKey', { providerId: 'openai', apiKey: 'sk-0123456789abcdef' })
  expect(await entry('openai')).toMatchObject({ configured: true, keyHint: 'cdef' })

  await client.call('providers.remove', { providerId: 'openai', auth: 'apiKey' })
  expect(await entry('openai')).toMatchObject({ configured: false })
  await client.call('providers.importFromEnv', { providerId: 'openai' })
  expect(await entry('openai')).toMatchObject({ configured: true, keyHint: 'ment' })
  await expect(client.call('providers.setApiKey', { providerId: 'github-copilot', apiKey: 'x' })).rejects.toThrow('subscription_unsupported')
})

test('a provider that is set up tells itself which models it has by now', async () => {
  const { client } = brain
  const offered = ['gpt-5-nano', 'gpt-5-nano-2025-08-07', 'gpt-9', 'text-embedding-3-large']
  const request = vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ data: offered.map((id) => ({ id })) }))
  try {
    await client.call('providers.setApiKey', { providerId: 'openai', apiKey: 'sk-0123456789abcdef' })
    expect((await client.call('models.list', { availableOnly: true })).length).toBeGreaterThan(2)
    await new Promise((resolve) => client.on('providers.changed', resolve))
    expect(await client.call('models.list', { availableOnly: true })).toMatchObject([
      { id: 'gpt-5-nano', name: 'GPT-5 Nano', cost: { output: 0.4 } },
      { id: 'gpt-9', contextWindow: 400_000, reasoning: true, cost: { output: null } },
    ])
    await client.call('providers.addModel', { providerId: 'openai', modelId: 'gpt-next' })
    expect((await client.call('models.list', { availableOnly: true })).at(-1)).toMatchObject({ provider: 'openai', id: 'gpt-next', addedByUser: true })
    expect(request).toHaveBeenCalledOnce()
  } finally {
    request.mockRestore()
  }
})

test('a slow provider is asked once for its models, whatever the others answer meanwhile', async () => {
  const { client } = brain
  const saved = Promise.withResolvers<void>()
  const request = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url) => {
    if (!(url instanceof URL && url.host === 'api.openai.com')) await saved.promise
    return Response.json({ data: [{ id: 'gpt-5-nano' }, { id: 'deepseek-chat' }] })
  })
  try {
    for (const providerId of ['openai', 'deepseek']) await client.call('providers.setApiKey', { providerId, apiKey: 'sk-0123456789abcdef' })
    const changed = () => new Promise<void>((resolve) => client.on('providers.changed', () => resolve()))
    const first = changed()
    await client.call('models.list', { availableOnly: true })
    await first
    await client.call('models.list', { availableOnly: true })
    const second = changed()
    saved.resolve()
    await second
    expect(await client.call('models.list', { availableOnly: true })).toMatchObject([{ provider: 'openai' }, { provider: 'deepseek' }])
    expect(request).toHaveBeenCalledTimes(2)
  } finally {
    request.mockRestore()
  }
})

test('a custom provider keeps what an update leaves out, also over a restart', async () => {
  await using server = await startModelServer()
  const connection = { baseUrl: server.baseUrl, api: 'openai-completions', headers: { 'x-team': 'blue' } } as const
  const provider = { ...connection, name: 'Mine', models: [{ id: testModel }, { id: 'vendor/gpt-4o:free' }] }
  const { id } = await brain.client.call('customProviders.upsert', { ...provider, apiKey: 'secret-key' })
  await brain.client.call('customProviders.upsert', { ...provider, id, name: 'Ours', headers: undefined })
  expect(await brain.client.call('customProviders.get', { providerId: id })).toMatchObject({ name: 'Ours', hasApiKey: true, headerNames: ['x-team'] })
  await brain.stop()
  brain = await startTestBrain(folder.path)
  const { client } = brain
  expect(await client.call('customProviders.get', { providerId: id })).toMatchObject({ hasApiKey: true, hasHeaders: true, headerNames: [] })
  expect(await client.call('customProviders.fetchSavedModels', { providerId: id })).toEqual({ models: [{ id: testModel }] })
  expect(await client.call('providers.test', { providerId: id })).toEqual({ ok: true, verification: 'generation', modelCount: 2 })
  expect(await client.call('models.list', { availableOnly: true })).toMatchObject([{ id: testModel, contextWindow: 32_768 }, { contextWindow: 128_000, input: ['text', 'image'] }])
  server.answer = () => ({ status: 404, message: 'Gone' })
  expect(await client.call('providers.test', { providerId: id })).toMatchObject({ ok: false, error: 'provider_rejected' })

  await client.call('customProviders.upsert', { ...provider, id, headers: {} })
  expect(await client.call('customProviders.get', { providerId: id })).not.toHaveProperty('hasHeaders')
  await client.call('providers.remove', { providerId: id })
  await expect(client.call('customProviders.get', { providerId: id })).rejects.toThrow('unknown_provider')
})

test('an address that holds a password is neither asked nor stored', async () => {
  const connection = { baseUrl: 'http://me:secret@localhost:1/v1', api: 'openai-completions' } as const
  await expect(brain.client.call('customProviders.fetchModels', connection)).rejects.toThrow('address_with_password')
  const saved = brain.client.call('customProviders.upsert', { ...connection, name: 'Mine', models: [] })
  await expect(saved).rejects.toThrow('address_with_password')
})

test('requests go through the chosen proxy with its credentials, and none of them shows', async () => {
  const asked: (string | undefined)[] = []
  const proxy = createServer().on('connect', ({ url, headers }, socket) => {
    asked.push(url, headers['proxy-authorization'])
    socket.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n')
  })
  proxy.listen(0, '127.0.0.1')
  await once(proxy, 'listening')
  const host = `127.0.0.1:${(proxy.address() as AddressInfo).port}`
  const { client } = brain
  try {
    const config = await client.call('network.setConfig', { enabled: true, address: `http://ann:p%40ss@${host}` })
    expect(config).toEqual({ enabled: true, address: `http://${host}/`, hasCredentials: true })
    expect(await client.call('network.test')).toMatchObject({ ok: false, reason: 'proxy_auth_failed' })
    expect(asked).toEqual(['api.openai.com:443', `Basic ${Buffer.from('ann:p@ss').toString('base64')}`])
    const earlier = client.call('network.setConfig', { enabled: true, address: `http://bob:secret@${host}` })
    expect(await client.call('network.setConfig', { enabled: false, clearCredentials: true })).toMatchObject({ hasCredentials: false })
    await earlier
    expect(await client.call('network.test')).toMatchObject({ reason: 'disabled' })
  } finally {
    proxy.close()
  }
})

test('Bots and their topics are made, found, renamed and put away', async () => {
  const { client } = brain
  const bot = await client.call('bots.create', { description: 'Keeps the garden diary, in verse' })
  expect(bot).toMatchObject({ name: 'Keeps the garden diary', systemPrompt: 'Keeps the garden diary, in verse' })
  await expect(client.call('bots.update', { botId: bot.id, name: 'vesk' })).rejects.toMatchObject({ message: 'bot_name_taken' })
  await client.call('bots.update', { botId: bot.id, expectedNorms: '', norms: 'Be kind' })
  await expect(client.call('bots.update', { botId: bot.id, expectedNorms: '', norms: 'Be quick' })).rejects.toThrow('bot_norms_changed')
  expect((await client.call('bots.profile', { botId: bot.id })).bot.norms).toBe('Be kind')

  const topic = await client.call('topics.create', { botId: bot.id })
  const ids = { botId: bot.id, topicId: topic.id }
  await client.call('topics.rename', { ...ids, title: '50% roses' })
  expect(await client.call('topics.list', { botId: bot.id, query: '0% r' })).toMatchObject([{ id: topic.id, isCurrent: true }])
  expect(await client.call('topics.list', { botId: bot.id, query: '_' })).toEqual([])
  await client.call('topics.archive', ids)
  expect(await client.call('topics.list', { botId: bot.id })).toHaveLength(1)
  expect(await client.call('topics.list', { botId: bot.id, archived: true })).toMatchObject([{ id: topic.id }])
  expect(await client.call('topics.metadata', ids)).toBeNull()
  await expect(client.call('topics.rename', { ...ids, botId: crypto.randomUUID(), title: 'x' })).rejects.toThrow('unknown_topic')

  const { entries } = await client.call('sidebar.list', {})
  expect(entries.map(({ conversationKey }) => conversationKey)).toContain(`dm:${bot.id}`)
})

test('the program tells about itself and what it is made of', async () => {
  const { client } = brain
  expect(await client.call('app.getInfo')).toMatchObject({ version: '1.2.3:abc', veskVersion: '1.2.3', dataDir: folder.path })
  expect(await client.call('app.openDataDir')).toBeNull()
  const components = await client.call('app.dependencies')
  expect(components.find(({ name }) => name === 'zod')).toMatchObject({ license: 'MIT' })
  expect(components.some(({ name }) => name === 'vitest')).toBe(false)
  const { totalBytes, categories } = await client.call('app.storageInfo')
  expect(categories.databaseBytes).toBeGreaterThan(0)
  expect(totalBytes).toBeGreaterThanOrEqual(categories.databaseBytes)
})

test('a copy of a Bot has its character, model and rights, and a name and a conversation of its own', async () => {
  const { client } = brain
  const { id: botId, name } = await client.call('bots.create', { description: 'Garden', name: 'Iris' })
  await client.call('bots.update', { botId, norms: 'Be brief', modelProvider: 'mine', modelId: 'model' })
  await client.call('permissions.set', { botId, levels: { run_command: 'never' } })
  const copy = await client.call('bots.duplicate', { botId })
  expect(copy).toMatchObject({ systemPrompt: 'Garden', norms: 'Be brief', modelProvider: 'mine', modelId: 'model', isMain: false })
  expect([copy.id === botId, copy.name === name]).toEqual([false, false])
  expect((await client.call('permissions.get', { botId: copy.id })).overrides).toEqual({ run_command: 'never' })
  for (const id of [botId, copy.id]) {
    await client.call('bots.archive', { botId: id })
    await client.call('bots.delete', { botId: id, confirmed: true })
  }
})

test('an archived Bot leaves the lists, and comes back as it was under a free name', async () => {
  const { client } = brain
  const { id: botId, name } = await client.call('bots.create', { description: 'Garden', name: 'Rosa' })
  const listed = async () => [(await client.call('bots.list')).length, (await client.call('sidebar.list', {})).archivedCount]
  await client.call('bots.archive', { botId })
  expect([await listed(), (await client.call('bots.archived', {})).map(({ id }) => id)]).toEqual([[1, 1], [botId]])
  await client.call('bots.create', { description: 'Roses', name })
  expect(await client.call('bots.restore', { botId })).toMatchObject({ id: botId, archivedAt: null, name: expect.not.stringMatching(/^Rosa$/) })
  expect(await listed()).toEqual([3, 0])
  const [main] = (await client.call('bots.list')).filter(({ isMain }) => isMain)
  await expect(client.call('bots.archive', { botId: main!.id })).rejects.toThrow('unknown_bot')
  const { id: other } = (await client.call('bots.list')).find((bot) => !bot.isMain && bot.id !== botId)!
  await expect(client.call('bots.delete', { botId: other, confirmed: true })).rejects.toThrow('unknown_bot')
  await client.call('bots.archive', { botId: other })
  await client.call('bots.delete', { botId: other, confirmed: true })
  expect(await listed()).toEqual([2, 0])
})
