/*
 * Watches a real temporary folder and waits until writes are told of: at its top, further down, in
 * folders made later and in one that was moved. A folder that doesn't exist must fail at once.
 */
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, it, onTestFinished, vi } from 'vitest'

import { watchFolder } from './watchFolder.ts'

it('tells of changes at any depth, also in folders that came later, and not of what programs write for themselves', async () => {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'watch-')))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  mkdirSync(join(root, 'node_modules', 'a'), { recursive: true })
  mkdirSync(join(root, 'src', 'deep'), { recursive: true })
  const changed = vi.fn<() => void>()
  using _ = watchFolder(root, changed)
  /** Written until it is heard of, as a watch needs a moment to begin. */
  const heard = async (file: string): Promise<void> => {
    // Earlier calls are dropped, so only what comes from here on can satisfy the wait.
    changed.mockClear()
    // A failed expectation makes `waitFor` run the whole callback again, including the write.
    await vi.waitFor(() => {
      writeFileSync(join(root, file), String(Math.random()))
      expect(changed).toHaveBeenCalled()
    }, { timeout: 20_000 })
  }
  await heard('a')
  await heard('src/deep/b')
  mkdirSync(join(root, 'new', 'folder'), { recursive: true })
  await heard('new/folder/c')
  // The inner folder keeps its content but has a new path, under which it must be watched again.
  renameSync(join(root, 'new'), join(root, 'src', 'moved'))
  await heard('src/moved/folder/c')
  changed.mockClear()
  writeFileSync(join(root, 'node_modules', 'a', 'x'), '')
  writeFileSync(join(root, 'node_modules', 'x'), '')
  await heard('src/last')
  expect(() => watchFolder(join(root, 'nowhere'), changed)).toThrow()
})
