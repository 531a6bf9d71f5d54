import { mkdir, mkdtemp, readdir, readFile, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'

import { changeFile } from './changeFile.ts'
import { openFile } from './openFile.ts'

let folder: string
beforeEach(async () => {
  folder = await realpath(await mkdtemp(join(tmpdir(), 'change-')))
  return () => rm(folder, { recursive: true })
})
const { signal } = new AbortController()
const undo = vi.fn<() => void>()

test('what somebody else writes at the last moment stays, and nothing is left behind', async () => {
  const path = join(folder, 'a')
  for (const [present, name] of [['old', 'present'], [undefined, 'new']]) {
    await rm(path, { force: true })
    if (present) await writeFile(path, present)
    const keep = async () => {
      await writeFile(path, 'by the person')
      return undo
    }
    await expect(changeFile(path, { make: () => Buffer.from('by the Bot'), keep, signal }), name).rejects.toThrow('file_conflict')
    expect(await readFile(path, 'utf8')).toBe('by the person')
  }
  expect(undo).toHaveBeenCalledTimes(2)
  expect(await readdir(folder)).toEqual(['a'])
})

test('changes that come at the same time all count', async () => {
  const path = join(folder, 'list')
  await writeFile(path, '')
  const lines = Array.from({ length: 20 }, (_, index) => `${index}\n`)
  await Promise.all(lines.map((line) => changeFile(path, { make: (before) => Buffer.from(`${before?.bytes?.toString()}${line}`), signal })))
  expect(await readFile(path, 'utf8')).toBe(lines.join(''))
})

test('a link that has taken the place of a folder or file is not followed', async () => {
  await mkdir(join(folder, 'outside'))
  await writeFile(join(folder, 'outside', 'secret'), 'secret')
  await mkdir(join(folder, 'work'))
  await rename(join(folder, 'work'), join(folder, 'moved'))
  await symlink('outside', join(folder, 'work'))
  await symlink('outside/secret', join(folder, 'link'))
  for (const name of ['work/secret', 'link']) {
    await expect(openFile(join(folder, name)), name).rejects.toThrow('authorization_changed')
    await expect(changeFile(join(folder, name), { make: () => Buffer.from('x'), signal }), name).rejects.toThrow('authorization_changed')
  }
  await expect(changeFile(join(folder, 'work/new'), { make: () => Buffer.from('x'), signal })).rejects.toThrow('authorization_changed')
  expect(await readdir(join(folder, 'outside'))).toEqual(['secret'])
})
