import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createDataFolder, startTestBrain, type TestBrain } from '../../testBrain.ts'

let folder: Awaited<ReturnType<typeof createDataFolder>>
let brain: TestBrain
beforeEach(async () => {
  folder = await createDataFolder()
  // The system's own answer to where the home is.
  vi.stubEnv('HOME', folder.path)
  brain = await startTestBrain(folder.path)
})
afterEach(async () => {
  await brain.stop()
  vi.unstubAllEnvs()
  await folder[Symbol.asyncDispose]()
})

async function put(name: string, text: string): Promise<void> {
  await mkdir(dirname(join(folder.path, name)), { recursive: true })
  await writeFile(join(folder.path, name), text)
}

test('connections of other tools are found once the person agrees, and come over switched off, with their keys', async () => {
  const { client } = brain
  await put('.claude.json', JSON.stringify({ mcpServers: { notes: { type: 'stdio', command: 'notes', args: ['serve'], env: { API_KEY: 'open-sesame-42' }, disabled: true } } }))
  await put('.codex/config.toml', 'model = "x"\n[mcp_servers.far]\nurl = "https://far.example.com/mcp"\nbearer_token_env_var = "FAR_TOKEN"\n')
  await put('.config/opencode/opencode.jsonc', '{ // mine\n"mcp": { "local": { "type": "local", "command": ["run", "https://a.example.com"], "environment": {} }, } }')
  expect(await client.call('connections.discover')).toEqual({ scannedAt: null, consent: false, sources: [] })
  await client.call('connections.discoverConsent', { allow: true })
  const { sources } = await client.call('connections.discover')
  expect(sources.map(({ id, installed, items }) => [id, installed, items.map(({ name }) => name)])).toEqual([
    ['claude-code', true, ['notes']], ['codex', true, ['far']], ['cursor', false, []], ['vesk', false, []], ['opencode', true, ['local']],
  ])
  const items = sources.flatMap((source) => source.items)
  expect(items).toMatchObject([
    { description: 'notes serve', secrets: [{ name: 'API_KEY', kind: 'stored' }] }, { description: 'far.example.com', secrets: [{ kind: 'needed' }] }, { description: 'run https://a.example.com' },
  ])

  await put('.config/opencode/opencode.jsonc', '{}')
  const keys = items.map(({ key }) => key)
  const { results } = await client.call('connections.bringOver', { keys })
  expect(results).toMatchObject([{ outcome: 'imported', name: 'notes' }, { outcome: 'failed', reason: 'needs_setup' }, { outcome: 'failed', reason: 'changed' }])
  const { items: [connector] } = await client.call('connectors.list', {})
  expect(await client.call('connectors.get', { id: connector?.id ?? '' })).toMatchObject({ connector: { name: 'notes', status: 'disabled' }, access: { mode: 'selected', bots: [] } })
  expect((await client.call('connections.tokens')).items).toMatchObject([{ originTool: 'claude-code', name: 'API_KEY', hasValue: true }])
  expect((await client.call('connections.discover')).sources[0]?.items).toMatchObject([{ conflict: 'imported' }])
  expect((await client.call('connections.previewSetup', { key: keys[1] ?? '' })).requiredKeys).toHaveLength(1)

  await client.call('connections.discoverConsent', { allow: false })
  expect((await client.call('connections.bringOver', { keys: keys.slice(0, 1) })).results).toEqual([{ key: keys[0], outcome: 'failed', reason: 'no_consent' }])
})
