/*
 * Runs imports, settings, updates and app connections through the client of a real test brain.
 * Each test gets its own data folder and a small package named 'notes' on disk, which `put` writes
 * and later rewrites. The steps within a test build on each other: digests and revisions from one
 * answer are needed for the next call, and refused calls in between show that they leave the
 * preview or connection usable.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { createDataFolder, startTestBrain, type TestBrain } from '../../testBrain.ts'

let folder: Awaited<ReturnType<typeof createDataFolder>>
let brain: TestBrain
let plugin: string
beforeEach(async () => {
  folder = await createDataFolder()
  // The data folder has to exist before the brain starts in it; the package lies beside it, as a
  // source from outside would.
  await mkdir(join(folder.path, 'data'))
  brain = await startTestBrain(join(folder.path, 'data'))
  plugin = join(folder.path, 'notes')
  await put('server/main.js', 'run()')
  await put('plugin.json', { name: 'Notes', userConfig: { folder: { type: 'directory', required: true }, size: { type: 'number', default: 2 }, token: { sensitive: true } } })
  // The single quotes matter: the placeholders must reach the file as text, for the brain to fill
  // in.
  await put('.mcp.json', { notes: { command: 'node', args: ['./server/main.js', '${folder}', '${size}'], env: { TOKEN: '${token}' } } })
})
afterEach(async () => {
  // The brain is stopped before its folder is taken away.
  await brain.stop()
  await folder[Symbol.asyncDispose]()
})

async function put(name: string, content: unknown): Promise<void> {
  await mkdir(dirname(join(plugin, name)), { recursive: true })
  await writeFile(join(plugin, name), typeof content === 'string' ? content : JSON.stringify(content))
}

test('a package is imported with its settings, changed with them, and updated from where it came', async () => {
  const { client } = brain
  // Queues the folder that `plugins.pickImport` will get as the person's choice.
  brain.picks.push(plugin)
  const { selectionId } = await client.call('plugins.pickImport', { kind: 'directory' })
  const first = await client.call('plugins.previewImport', { source: { kind: 'selection', selectionId: selectionId ?? '' } })
  expect(first.plugin?.config.map(({ key, sensitive }) => [key, sensitive])).toEqual([['folder', false], ['size', false], ['token', true]])
  const order = { previewId: first.previewId, enable: false }
  // Neither the required folder nor the token is there. The refusal comes before the preview is
  // marked as imported, so the same `previewId` serves again below.
  await expect(client.call('plugins.import', { ...order, expectedDigest: first.digest })).rejects.toThrow('connector_paste_keyRequired')

  const settings = { folder: '/srv/notes' }
  // Looking again with settings gives a new digest, while the import below still goes by the first
  // `previewId`.
  const { digest } = await client.call('plugins.previewImport', { source: { kind: 'configured', previewId: first.previewId, config: settings } })
  await expect(client.call('plugins.import', { ...order, expectedDigest: first.digest, config: settings })).rejects.toThrow('connector_stale')
  // The token was not part of the preview and may be added now: only plain settings have to match
  // what was shown.
  const { installation, connectors: [connector] } = await client.call('plugins.import', { ...order, expectedDigest: digest, config: { ...settings, token: 'open-sesame-42' } })
  // The mark for a finished import is checked first, so this is the answer even though the token
  // is missing too.
  await expect(client.call('plugins.import', { ...order, expectedDigest: digest, config: settings })).rejects.toThrow('plugin_import_committed')
  const installationId = installation.id
  expect(await readFile(join(folder.path, 'data', 'plugins', installationId, 'server', 'main.js'), 'utf8')).toBe('run()')
  expect((await client.call('connections.tokens')).items).toMatchObject([{ name: 'TOKEN', hasValue: true }])

  // `token` is absent from the fields because it is sensitive. `size` is listed but has no value
  // of its own yet.
  expect(await client.call('plugins.settings', { installationId })).toMatchObject({ editable: true, values: settings, fields: [{ key: 'folder' }, { key: 'size' }] })
  // `size` goes from unset to 3 and is the only change. No operation is started, since the
  // connection was imported switched off and isn't running.
  const changed = await client.call('plugins.updateSettings', { installationId, expectedRevision: installation.revision, config: { ...settings, size: 3 } })
  expect(changed).toMatchObject({ changed: ['size'], operationIds: [] })

  await put('server/main.js', 'walk()')
  await put('server/lib.js', '')
  // One argument goes and another comes, and `MODE` is new in the environment; the source is now
  // ahead of what is installed.
  await put('.mcp.json', { notes: { command: 'node', args: ['./server/main.js', '--quiet', '${size}'], env: { TOKEN: '${token}', MODE: 'a' } } })
  // The revision is read afresh, because the change of settings has replaced the package since the
  // import.
  const { connector: { id, revision } } = await client.call('connectors.get', { id: connector?.id ?? '' })
  const preview = await client.call('connectors.updateFromSource', { id, expectedRevision: revision, confirmed: false })
  // The '3' shows that the saved setting is filled into the new arguments. `files` counts the
  // added 'server/lib.js' alone, although 'server/main.js' has other content too.
  expect(preview).toMatchObject({
    state: 'preview', changes: { commands: 0, arguments: 1, envNames: 1, websites: 0, files: 1 },
    details: { servers: [{ id: 'notes', arguments: { after: [expect.stringMatching(/main\.js$/), '--quiet', '3'] }, envNames: { added: ['MODE'], removed: [] } }], files: { added: ['server/lib.js'] } },
  })
  const update = { id, expectedRevision: revision, confirmed: true }
  // A digest of the right length that belongs to no preview is refused, and the revision stays
  // good for the real update after it.
  await expect(client.call('connectors.updateFromSource', { ...update, expectedDigest: 'a'.repeat(64) })).rejects.toThrow('source_changed')
  expect(await client.call('connectors.updateFromSource', { ...update, expectedDigest: preview.sourceDigest })).toMatchObject({ state: 'updated', connector: { id } })
  expect(await readFile(join(folder.path, 'data', 'plugins', installationId, 'server', 'main.js'), 'utf8')).toBe('walk()')
})

test('a saved secret is used only once the person agreed, and a preview is imported as it was seen', async () => {
  const { client } = brain
  await client.call('secrets.set', { name: 'SHOP', value: 'open-sesame-42' })
  // Again single quotes: the header must carry the reference to the saved secret, not a value.
  const server = { url: 'https://shop.example.com/mcp', headers: { Authorization: 'Bearer ${secret:SHOP}' } }
  const { previewId, digest, savedKeys } = await client.call('plugins.previewImport', { source: { kind: 'json', text: JSON.stringify(server) } })
  // A lone server without a name is listed under the host of its address.
  expect(savedKeys).toEqual([{ serverId: 'shop.example.com', names: ['SHOP'] }])
  const order = { previewId, expectedDigest: digest, enable: false }
  await expect(client.call('plugins.import', order)).rejects.toThrow('connector_paste_savedKeysConsent')
  // The same order passes once `useSavedKeys` is added, as the refusal before it left the preview
  // open.
  const { connectors: [connector], installation } = await client.call('plugins.import', { ...order, useSavedKeys: true })
  const { id = '' } = connector ?? {}
  expect(await client.call('connectors.get', { id })).toMatchObject({ access: { mode: 'ask_first' }, sharedSecretNames: ['SHOP'], declaredNetworkDomains: ['shop.example.com'], canReplaceCredential: false })
  expect(await client.call('connectors.recentUse', { id })).toEqual({ items: [], nextCursor: null })
  expect(await client.call('connectors.dataDestinations', { id })).toEqual({ items: [{ destination: { kind: 'domain', domain: 'shop.example.com' }, categories: ['requests', 'written_content', 'credential'], lastAt: null }] })
  // The source is 'json' because pasted text brings no template, and there are no tools because
  // the connection was never switched on.
  expect((await client.call('plugins.available', {})).items).toMatchObject([{ installationId: installation.id, connectorCount: 1, toolCount: 0, enabled: false, sourceKind: 'json' }])
})

test('an app is connected with its key once, and later gets the new one', async () => {
  const { client } = brain
  expect((await client.call('apps.list')).items).toContainEqual(expect.objectContaining({ id: 'github', supported: true }))
  const order = { appId: 'github', mode: 'token', enable: false }
  await expect(client.call('apps.connect', order)).rejects.toThrow('connector_paste_keyRequired')
  const { connectors: [connector], installation } = await client.call('apps.connect', { ...order, token: 'open-sesame-42' })
  expect(connector).toMatchObject({ kind: 'builtin', appId: 'github', status: 'disabled' })
  // The second key goes to the same installation. The two lists below confirm that there is one
  // built-in connection and no other.
  expect(await client.call('apps.connect', { ...order, token: 'open-sesame-43' })).toMatchObject({ installation: { id: installation.id } })
  expect((await client.call('connectors.list', { builtin: true })).items).toHaveLength(1)
  expect((await client.call('connectors.list', { builtin: false })).items).toHaveLength(0)
})
