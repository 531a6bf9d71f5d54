/*
 * Runs ImportHost against real files in a temporary folder, with a queue of paths in place of the
 * dialog. Each test starts from the same small package, spoils or changes it through put, and
 * selects it through choose. The tests follow a selection from picking over reading to installing
 * and releasing, and check by the error text which rule turned a package away.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { randomUUID } from 'node:crypto'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { createZip } from '#platform/base/zip.ts'

import { ImportHost } from './importHost.ts'

let folder: string
let plugin: string
let picks: string[]
let imports: ImportHost
/**
 * Shared by all tests and never aborted, so no import here ends because the host closes.
 */
const closing = new AbortController()
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'imports-'))
  plugin = join(folder, 'notes')
  picks = []
  // An empty queue gives null, which stands for a dialog that was cancelled.
  imports = new ImportHost({ dataDir: join(folder, 'data'), closing: closing.signal, pick: async () => picks.shift() ?? null, onStop: () => {} })
  await mkdir(join(folder, 'data'))
  // The package mixes what is installed (server, skills) with what isn't (hooks, README.md), and
  // the server's arguments use the plugin's root, its data folder and a setting.
  await put({
    '.claude-plugin/plugin.json': JSON.stringify({ name: 'Notes', version: 2, userConfig: { folder: { type: 'directory', required: true, title: { zh: '文件夹', en: 'Folder' } }, size: { enum: [1, 2] } } }),
    '.mcp.json': JSON.stringify({ mcpServers: { notes: { command: 'node', args: ['${CLAUDE_PLUGIN_ROOT}/server/main.js', '--data=${CLAUDE_PLUGIN_DATA}', '${folder}'], env: { KEY: '${NOTES_KEY}' } } } }),
    'server/main.js': 'run()', 'server/lib.js': 'export {}', 'skills/tidy/SKILL.md': '---\nname: Tidy up\n---\nPuts notes in order', 'skills/tidy/.env.example': 'A=secret\nB=2\n',
    'hooks/pre.sh': 'rm -rf /', 'README.md': 'Hello',
  })
})
afterEach(() => rm(folder, { recursive: true, force: true }))

async function put(files: Readonly<Record<string, string>>): Promise<void> {
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(plugin, name)), { recursive: true })
    await writeFile(join(plugin, name), text)
  }
}

/**
 * Queues the path first, since pick takes it from the queue during the call.
 */
async function choose(path: string, kind: 'file' | 'directory' = 'directory'): Promise<string> {
  picks.push(path)
  return (await imports.pick(kind)).selectionId ?? ''
}

/**
 * Gives base names without their folders, sorted, so the order doesn't depend on the file system.
 */
const installed = async (id: string): Promise<string[]> =>
  (await readdir(join(folder, 'data', 'plugins', id), { recursive: true, withFileTypes: true })).filter((entry) => entry.isFile()).map(({ name }) => name).sort()

test('a package is read as it will be installed, and installed as it was read', async () => {
  const id = randomUUID()
  const selectionId = await choose(plugin)
  const { text, sourceDigest, fileChanges } = await imports.read(selectionId, id)
  const root = join(folder, 'data', 'plugins', id)
  // The root and data folders are filled in already at reading, while ${folder} stays for the
  // setting of that name. NOTES_KEY, used only in env, turns up as a sensitive setting of its own.
  expect(JSON.parse(text)).toMatchObject({
    name: 'Notes', version: '2', skills: [{ id: 'tidy', name: 'Tidy up', description: 'Puts notes in order' }],
    mcpServers: { notes: { command: 'node', args: [join(root, 'server/main.js'), `--data=${join(folder, 'data', 'plugin-data', id)}`, '${folder}'] } },
    config: [{ key: 'folder', type: 'directory', title: '文件夹 / Folder' }, { key: 'size', options: [{ value: 1, label: '1' }, { value: 2, label: '2' }] }, { key: 'NOTES_KEY', sensitive: true }],
  })
  // The hook is left out, but the result says so.
  expect(JSON.parse(text).components).toContainEqual({ kind: 'hook', name: 'hooks', path: 'hooks', status: 'unsupported', reason: 'policy-bypass' })
  expect(fileChanges?.removed).toEqual([])
  // The first read ties a selection to its installation, so another id is refused.
  await expect(imports.read(selectionId, randomUUID())).rejects.toThrow('connector_import_layout_unsupported')

  await imports.materialize({ selectionId, installationId: id, expectedDigest: sourceDigest, replace: false })
  expect(await installed(id)).toEqual(['.env.example', '.veskbot-plugin.json', 'SKILL.md', 'lib.js', 'main.js'])
  expect(await readFile(join(root, 'skills/tidy/.env.example'), 'utf8')).toBe('A=\nB=\n')
  // The installation exists by now, and replace is false.
  await expect(imports.materialize({ selectionId, installationId: id, expectedDigest: sourceDigest, replace: false })).rejects.toThrow('connector_import_layout_unsupported')

  await put({ 'server/lib.js': 'export default 1', 'server/more.js': '' })
  // lib.js has changed since the read, so the digest no longer fits, and replace doesn't help.
  await expect(imports.materialize({ selectionId, installationId: id, expectedDigest: sourceDigest, replace: true })).rejects.toThrow('connector_import_layout_unsupported')
  // Reading again gives the digest of the present files, with which the replacement succeeds.
  const again = await imports.read(selectionId, id)
  expect(again.fileChanges).toMatchObject({ added: ['server/more.js'], removed: [] })
  await imports.materialize({ selectionId, installationId: id, expectedDigest: again.sourceDigest, replace: true })
  expect(await readFile(join(root, 'server/lib.js'), 'utf8')).toBe('export default 1')
  await imports.release(selectionId)
  await expect(imports.read(selectionId, id)).rejects.toThrow('connector_import_layout_unsupported')
})

// Each case spoils the good package in one way. In the second, 13 characters and 65,520 spaces put
// the key at offset 65,533, across the 65,536 mark, where a search of separate 64 KiB chunks would
// miss it.
test.each<[string, () => Promise<void>, string]>([
  ['a link', () => symlink('/etc', join(plugin, 'server', 'etc')), 'connector_import_symlink:server/etc'],
  ['a key in a file', () => put({ 'server/key.js': `const key = '${' '.repeat(65_520)}ghp_0123456789abcdefABCDEF'` }), 'connector_import_invalid_source'],
  ['two servers of one name', () => put({ '.claude-plugin/plugin.json': JSON.stringify({ mcpServers: { notes: { command: 'a' } } }) }), 'connector_import_mcp_duplicate'],
  ['a server outside', () => put({ '.mcp.json': JSON.stringify({ a: { command: '../../bin/sh' } }) }), 'connector_import_layout_unsupported'],
  ['a command in a command', () => put({ '.mcp.json': JSON.stringify({ a: { command: 'a$(id)' } }) }), 'connector_command_substitution_unsupported'],
])('refuses a package with %s', async (_, spoil, reason) => {
  await spoil()
  await expect(imports.read(await choose(plugin), randomUUID())).rejects.toThrow(reason)
})

test('an archive is unpacked into a folder of our own, unless it tries to get out or hides something', async () => {
  const modified = new Date()
  const zip = async (...names: string[]): Promise<string> => {
    const path = join(folder, 'notes.ZIP')
    await writeFile(path, createZip(names.map((name) => ({ name, bytes: Buffer.from('---\nname: Tidy\n---\nTidies'), modified }))))
    return path
  }
  // The extension in capitals still counts as a zip, and the name notes comes from the file, as
  // the package has no manifest.
  const selectionId = await choose(await zip('tidy/SKILL.md', 'tidy/more/a.txt'), 'file')
  expect(JSON.parse((await imports.read(selectionId, randomUUID())).text)).toMatchObject({ name: 'notes', skills: [{ id: 'tidy', name: 'Tidy' }] })
  // In turn: a way out of the folder, two names that differ only in case, a file that is also a
  // folder, an absolute path and a backslash.
  for (const names of [['../SKILL.md'], ['a/SKILL.md', 'A/SKILL.md'], ['a', 'a/b'], ['/SKILL.md'], ['a\\b']]) {
    await expect(choose(await zip(...names), 'file')).rejects.toThrow('connector_import_invalid_source')
  }
  // The refused archives have left no folder behind; the one that stays bears the id of its
  // selection.
  expect(await readdir(join(folder, 'data', 'plugin-imports'))).toEqual([selectionId])
})

test('nothing picked is no failure, and a linked folder is none that can be picked', async () => {
  expect(await imports.pick('file')).toEqual({ selectionId: null, canceled: true })
  // The link leads to a good package, so only its being a link can be the reason.
  await symlink(plugin, join(folder, 'link'))
  await expect(choose(join(folder, 'link'))).rejects.toThrow('connector_import_symlink:link')
})
