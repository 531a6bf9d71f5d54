/*
 * Tries `changeFile` on a real temporary folder against what happens around it: a foreign write,
 * simultaneous changes, links put in the place of files, and a killed process. The `keep` callback
 * serves as the way into the middle of a change, as it runs once the temporary file is written but
 * before the target is replaced.
 */
import { mkdir, mkdtemp, readdir, readFile, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'

import { changeFile } from './changeFile.ts'
import { openFile } from './openFile.ts'
import { removeUnfinished } from './unfinished.ts'

let folder: string
let notes: string
beforeEach(async () => {
  // The temporary folder may itself lie behind a link, as on macOS, and links on the way are
  // refused, so the real path is needed.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'change-')))
  // Beside the folder, not in it, so that listing the folder shows only the file and what was left
  // next to it.
  notes = `${folder}-notes`
  return () => Promise.all([folder, notes].map((path) => rm(path, { recursive: true, force: true })))
})
const { signal } = new AbortController()
const undo = vi.fn<() => void>()

test('what somebody else writes at the last moment stays, and nothing is left behind', async () => {
  const path = join(folder, 'a')
  for (const [present, name] of [['old', 'present'], [undefined, 'new']]) {
    await rm(path, { force: true })
    if (present) await writeFile(path, present)
    // This write falls between the first reading of the file and the comparison of stamps, which
    // has to notice it.
    const keep = async () => {
      await writeFile(path, 'by the person')
      return undo
    }
    await expect(changeFile(path, { make: () => Buffer.from('by the Bot'), keep, notes, signal }), name).rejects.toThrow('file_conflict')
    expect(await readFile(path, 'utf8')).toBe('by the person')
  }
  expect(undo).toHaveBeenCalledTimes(2)
  expect(await readdir(folder)).toEqual(['a'])
})

test('changes that come at the same time all count', async () => {
  const path = join(folder, 'list')
  await writeFile(path, '')
  const lines = Array.from({ length: 20 }, (_, index) => `${index}\n`)
  // Without the queue for each path, several calls would start from the same content, and lines
  // would be lost or refused as conflicts.
  await Promise.all(lines.map((line) => changeFile(path, { make: (before) => Buffer.from(`${before?.bytes?.toString()}${line}`), notes, signal })))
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
    await expect(changeFile(join(folder, name), { make: () => Buffer.from('x'), notes, signal }), name).rejects.toThrow('authorization_changed')
  }
  await expect(changeFile(join(folder, 'work/new'), { make: () => Buffer.from('x'), notes, signal })).rejects.toThrow('authorization_changed')
  expect(await readdir(join(folder, 'outside'))).toEqual(['secret'])
})

test('what a kill leaves half written is removed at the next start, and nobody else\'s file', async () => {
  const left = new Map<string, string>()
  const keep = async () => {
    for (const path of [...(await readdir(folder)).map((name) => join(folder, name)), ...(await readdir(notes)).map((name) => join(notes, name))]) left.set(path, await readFile(path, 'utf8'))
    return undo
  }
  await changeFile(join(folder, 'a'), { make: () => Buffer.from('new'), keep, notes, signal })
  // The two are the temporary file and its note. Both are gone after a successful change, so they
  // are written back to imitate a kill.
  expect([await readdir(folder), await readdir(notes), left.size]).toEqual([['a'], [], 2])
  for (const [path, text] of left) await writeFile(path, text)
  // It looks like a temporary file but has no note, so it must survive.
  const foreign = `.${crypto.randomUUID()}.tmp`
  await writeFile(join(folder, foreign), '')
  await removeUnfinished(notes)
  expect([await readdir(folder), await readdir(notes)]).toEqual([[foreign, 'a'], []])
})
