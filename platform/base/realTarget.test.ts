/*
 * Builds a folder with real links in the system's temporary folder and checks where paths through
 * them end up, even when the last parts don't exist.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'

import { realTarget } from './realTarget.ts'

let folder: string
beforeAll(async () => {
  // The temporary folder may itself lie behind a link. Since realTarget answers with resolved
  // paths, the expected ones must start from a resolved folder too.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'target-')))
  await mkdir(join(folder, 'real'))
  await writeFile(join(folder, 'real', 'file'), '')
  await symlink('real', join(folder, 'link'))
  await symlink('../new', join(folder, 'real', 'dangling'))
  await symlink('loop', join(folder, 'loop'))
})
afterAll(() => rm(folder, { recursive: true }))

test.each([
  ['link/file', 'real/file'],
  ['link/a/b', 'real/a/b'],
  ['link/dangling', 'new'],
  ['link/dangling/a', 'new/a'],
  ['missing/../link', 'real'],
])('%s leads to %s', async (path, target) => {
  expect(await realTarget(join(folder, path))).toBe(join(folder, target))
})

test('links that lead around in a circle lead nowhere', async () => {
  // realpath reports ELOOP by itself here, and unlessMissing passes on whatever isn't ENOENT.
  await expect(realTarget(join(folder, 'loop', 'a'))).rejects.toThrow(expect.objectContaining({ code: 'ELOOP' }))
})
