/*
 * Takes provider accounts through saving, showing, testing and removal, and checks which models
 * they bring, all through the client of a brain with its own data folder. A replaced fetch gives
 * fixed answers and records where requests would have gone.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { createDataFolder, startTestBrain } from '../../testBrain.ts'

// The spy sits on the global object and would otherwise last into the next test.
afterEach(() => vi.restoreAllMocks())

test('a cloud account offers what is deployed there, shows all but its secret, and can be forgotten', async () => {
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  const { client } = brain
  const account = { providerId: 'azure', endpoint: 'https://mine.example.com', apiVersion: '2024-10-21', deployments: { 'gpt-5': 'ours' } } as const
  const entry = async () => (await client.call('providers.list')).find(({ id }) => id === 'azure')
  try {
    expect(await entry()).toMatchObject({ auth: 'cloud', configured: false })
    await client.call('providers.setCredentials', { ...account, apiKey: 'the-secret' })
    // toEqual is exact, so an apiKey in the answer would fail here.
    expect(await client.call('providers.getConfig', { providerId: 'azure' })).toEqual(account)
    // With a deployment named, offeredModels gives nothing for Azure, so the rest of its catalogue
    // stays out. The size comes from the catalogue by the id gpt-5; the default would be 32,768.
    expect(await client.call('models.list', { availableOnly: true })).toMatchObject([{ provider: 'azure', id: 'gpt-5', contextWindow: 400_000 }])
    const request = vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ error: { message: 'No' } }, { status: 401 }))
    expect(await client.call('providers.test', { providerId: 'azure' })).toMatchObject({ ok: false, error: 'auth_failed' })
    // The path carries the deployment's name, ours, and not the model's id.
    expect(request.mock.calls[0]?.[0]).toMatchObject({ pathname: '/openai/deployments/ours/chat/completions' })
    await client.call('providers.remove', { providerId: 'azure', auth: 'cloud' })
    expect(await client.call('providers.getConfig', { providerId: 'azure' })).toBeNull()
    // The entry itself stays in the list after removal.
    expect(await entry()).toMatchObject({ configured: false })

    const auth = { kind: 'keys', accessKeyId: 'AKID', secretAccessKey: 'also-a-secret' } as const
    await client.call('providers.setCredentials', { providerId: 'amazon-bedrock', region: 'eu-west-1', auth })
    // Of the keys, just their kind comes back, as mode.
    expect(await client.call('providers.getConfig', { providerId: 'amazon-bedrock' })).toEqual({ providerId: 'amazon-bedrock', region: 'eu-west-1', mode: 'keys' })
    expect(await client.call('providers.test', { providerId: 'amazon-bedrock' })).toMatchObject({ ok: false, error: 'auth_failed' })
    expect(JSON.stringify(request.mock.calls.at(-1)?.[0])).toContain('https://bedrock-runtime.eu-west-1.amazonaws.com/model/')
  } finally {
    await brain.stop()
  }
})

test('of a provider whose models nobody here knows, the first list already has what it says itself', async () => {
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  // Makes a new Response for each call, since a body can be read once.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ data: [{ id: 'kimi-k2-0905-preview' }, { id: 'kimi-for-coding' }] }))
  try {
    await brain.client.call('providers.setApiKey', { providerId: 'kimi-coding', apiKey: 'sk-0123456789abcdef' })
    // The catalogue's list is empty here and no offer is saved, so list waits for the provider's
    // answer.
    const models = await brain.client.call('models.list', { availableOnly: true })
    // The size must come from the same model under another provider, as the default is smaller.
    // The cost stays null.
    expect(models).toMatchObject([{ id: 'kimi-k2-0905-preview', contextWindow: 262_144 }, { id: 'kimi-for-coding', cost: { input: null } }])
    expect(models.some(({ addedByUser }) => addedByUser)).toBe(false)
  } finally {
    await brain.stop()
  }
})
