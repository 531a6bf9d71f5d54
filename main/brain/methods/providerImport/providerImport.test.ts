/*
 * Puts the same offer to a started test brain twice, declined the first time and accepted the
 * second. In between it checks that declining left no provider behind and used the id up. After
 * accepting, the provider must exist with its key, and only the chosen Bot may use it.
 */
import { expect, test } from 'vitest'

import type { ProviderImportRequest } from '#contract/providers/import.ts'

import { createDataFolder, startTestBrain } from '../../testBrain.ts'

test('an offered provider is nobody’s until the person gives it to Bots, and then no longer on offer', async () => {
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  const { client } = brain
  const [main] = await client.call('bots.list')
  const { id: ann } = await client.call('bots.create', { description: 'Helps', name: 'Ann' })
  // The chosen model is the second of the two, so taking simply the first one would be noticed.
  // The scope names Ann, which is why she alone is selected at first.
  const request: ProviderImportRequest = {
    name: 'My App', baseUrl: 'https://a.example/v1', api: 'openai-completions', models: ['m', 'n'], model: 'n', scope: 'bot:Ann', key: 'sk-offered',
  }
  const custom = async () => (await client.call('providers.list')).filter(({ auth, configured }) => auth === 'custom' && configured)

  const dropped = await client.call('providerImport.stage', { status: 'review', request })
  // Also narrows the type: below this line the answer is known to have an id and Bots.
  if (dropped.status !== 'review') return expect.fail('The offer was refused')
  expect(dropped).toMatchObject({ name: 'My App', hasKey: true, initiallySelected: [ann] })
  // Both Bots are on offer although the scope names one. Sorting keeps the order out of the
  // comparison.
  expect(dropped.bots.map(({ id }) => id).sort()).toEqual([main!.id, ann].sort())
  // Searches the whole answer as text, so the key would be found under whatever field it slipped
  // into.
  expect(JSON.stringify(dropped)).not.toContain('sk-offered')
  await client.call('providerImport.resolve', { id: dropped.id, botIds: null })
  // Naming a Bot now doesn't help, since declining has already cleared the offer.
  await expect(client.call('providerImport.resolve', { id: dropped.id, botIds: [ann] })).rejects.toThrow('provider_import_expired')
  expect(await custom()).toEqual([])

  const taken = await client.call('providerImport.stage', { status: 'review', request })
  if (taken.status !== 'review') return expect.fail('The offer was refused')
  await client.call('providerImport.resolve', { id: taken.id, botIds: [ann] })
  const [provider] = await custom()
  expect(provider).toMatchObject({ name: 'My App', modelCount: 2 })
  const bots = await client.call('bots.list')
  expect(bots.find(({ id }) => id === ann)).toMatchObject({ modelProvider: provider!.id, modelId: 'n' })
  // The main Bot was on offer too, but wasn't among the ids given.
  expect(bots.find(({ id }) => id === main!.id)).toMatchObject({ modelProvider: null })
  expect(await client.call('customProviders.get', { providerId: provider!.id })).toMatchObject({ hasApiKey: true })
  await brain.stop()
})
