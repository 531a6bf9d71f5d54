/*
 * Checks which paths may be opened and who does the opening. The table and the test of malformed
 * input call allowedFile directly on a real folder tree, which is built once and only read by the
 * tests. The last test goes the whole way instead: a brain calls a test host that has a fake
 * interface and a fake desktop opener, until the host is closed.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, beforeAll, expect, test, vi } from 'vitest'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { serveTestHost, testGui } from '../fixtures/host.ts'
import { allowedFile } from './allowedFile.ts'

let root: string
beforeAll(() => {
  // Resolved first, because the temporary folder can itself lie behind a link, as on macOS, and
  // the expected paths are compared as plain strings.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'roots-')))
  // "..deep" is an ordinary child although its name starts with two dots; a check that looks only
  // for a leading ".." would refuse it.
  for (const folder of ['in', 'out', 'in/..deep']) mkdirSync(join(root, folder))
  for (const file of ['in/file', 'out/file', 'in/..deep/file']) writeFileSync(join(root, file), '')
  // The link lies inside "in" but leads to "out", so it has to be judged by its target.
  symlinkSync(join(root, 'out', 'file'), join(root, 'in', 'link'))
})
afterAll(() => rmSync(root, { recursive: true, force: true }))

test.each<[path: string, outcome: string, folders?: boolean]>([
  ['in/file', 'in/file'],
  ['in/..deep/file', 'in/..deep/file'],
  ['in/../in/file', 'in/file'],
  ['out/file', 'path_not_allowed'],
  ['in/link', 'path_not_allowed'],
  ['in', 'path_not_allowed'],
  ['in', 'in', true],
  ['in/gone', 'path_unavailable'],
])('of the folder "in", %s is %s', async (path, outcome, folders = false) => {
  // The first root does not exist, which must not keep the second from being tried.
  const allowed = allowedFile(join(root, path), [join(root, 'gone'), join(root, 'in')], { folders })
  // An underscore marks an outcome as an error message; without one it is a path below the root,
  // so no expected path may contain an underscore.
  expect(await allowed.catch((error: Error) => error.message)).toBe(outcome.includes('_') ? outcome : join(root, outcome))
})

test('a relative path is refused before anything is touched', async () => {
  await expect(allowedFile('in/file', [root])).rejects.toThrow('invalid_path')
  // The path is fine here; the line break in the allowed root is what gets refused.
  await expect(allowedFile(join(root, 'in/file'), [`${root}\n`])).rejects.toThrow('invalid_path')
})

test('the interface opens what it is allowed to, and the desktop takes over for links when there is none', async () => {
  const opened = vi.fn(() => null)
  const gui = testGui((page) => {
    page.handle('gui.openPath', opened)
    // For a link this message is the cue to turn to the desktop; picking has no such way out, so
    // there the error reaches the brain.
    for (const method of ['gui.pick', 'gui.openExternal'] as const) {
      page.handle(method, () => {
        throw new RpcError(RpcErrorCodes.unsupported, 'gui_offline')
      })
    }
  })
  const openUrl = vi.fn(async () => {})
  const opener = { openUrl, openPath: async () => '', revealPath: async () => '', trash: async () => {}, applicationFor: async () => undefined }
  const desktop = serveTestHost({ shell: { opener }, gui })
  const brain = desktop.brain()
  const file = { path: join(root, 'in/file'), allowedRoots: [root] }
  await brain.call('host.openPath', file)
  expect(opened).toHaveBeenCalledWith({ path: file.path }, expect.anything())
  expect(desktop.logged).toContainEqual({ module: 'host', event: 'path.opened', audit: true })

  await expect(brain.call('host.pickFolder')).rejects.toThrow('gui_offline')
  await brain.call('host.openExternal', { url: 'https://example.com/' })
  expect(openUrl).toHaveBeenCalledWith('https://example.com/')
  await desktop.close()
  await expect(brain.call('host.openPath', file)).rejects.toThrow('host_closed')
})
