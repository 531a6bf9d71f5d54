/*
 * Races removeFolder against a rename that puts a link in the place of a folder, fifty times since
 * the timing differs, and checks that the linked folder keeps its file.
 */
import { mkdir, mkdtemp, readdir, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { removeFolder } from './removeFolder.ts'

test('removes a folder, and nothing behind links that come and go in it', async () => {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'remove-')))
  const [outside, old] = [join(root, 'outside'), join(root, 'old')]
  await mkdir(outside)
  await writeFile(join(outside, 'diary'), '')
  for (let round = 0; round < 50; round++) {
    await mkdir(join(old, 'a/b'), { recursive: true })
    await writeFile(join(old, 'a/b/c'), '')
    await symlink(outside, join(old, 'link'))
    const removed = removeFolder(old).catch(() => {})
    // Either side may win, so failures on both are ignored; the second removal clears what a
    // failed first one left.
    await rename(join(old, 'a'), join(old, 'z')).then(() => symlink(outside, join(old, 'a'))).catch(() => {})
    await removed
    expect(await readdir(outside)).toEqual(['diary'])
    await removeFolder(old).catch(() => {})
  }
  expect(await readdir(root)).toEqual(['outside'])
  await rm(root, { recursive: true })
})
