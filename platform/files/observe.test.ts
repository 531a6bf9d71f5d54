/*
 * Works on a real temporary folder and asks the observing thread what changed between `begin` and
 * `end`. The steps share that folder and the id `run`, so each one starts from the files that the
 * one before it left.
 */
import { chmod, mkdir, mkdtemp, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

import { openObserving } from './observe.ts'

test('what was written, moved, removed and made is found, with what it was', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'observe-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await using observing = openObserving()
  const file = (name: string): string => join(folder, name)
  for (const name of ['old/a', 'old/b', 'node_modules/x', '.git/y']) {
    await mkdir(join(file(name), '..'), { recursive: true })
    await writeFile(file(name), name)
  }
  for (const name of ['same', 'written', 'gone', 'mode']) await writeFile(file(name), name)
  // Above the 4 MiB limit for one file, so its contents aren't kept and its `before` is undefined
  // later.
  await writeFile(file('large'), Buffer.alloc(5_000_000))

  // With Infinity every file counts as changed before the work, so whatever fits is kept as its
  // earlier version.
  await observing.call('begin', { id: 'run', folders: [folder], named: [], startsAt: Infinity })
  await writeFile(file('written'), 'new')
  // Sets the modification time back to 1970; the change is still found because the comparison goes
  // by ctime, which this call moves forward.
  await utimes(file('written'), 0, 0)
  // Gets a new ctime but equal bytes and mode, so it must not be reported.
  await writeFile(file('same'), 'same')
  await chmod(file('mode'), 0o600)
  // Files inside keep their own ctime; they are found because `moved` is a folder without earlier
  // names and `old` is no longer met.
  await rename(file('old'), file('moved'))
  await rm(file('gone'))
  await writeFile(file('large'), 'small')
  await writeFile(file('node_modules/x'), 'new')
  const changes = await observing.call('end', { id: 'run' })
  // A plain Uint8Array would turn into a list of numbers, hence the Buffer.
  const text = (version?: { readonly bytes: Uint8Array }) => version && Buffer.from(version.bytes).toString()
  expect(changes.map(({ path, kind, before, after }) => [path.slice(folder.length + 1), kind, text(before), text(after)] as const).sort(([a], [b]) => a.localeCompare(b))).toEqual([
    ['gone', 'delete', 'gone', undefined],
    ['large', 'modify', undefined, 'small'],
    ['mode', 'modify', 'mode', 'mode'],
    ['moved/a', 'add', undefined, 'old/a'],
    ['moved/b', 'add', undefined, 'old/b'],
    ['old/a', 'delete', 'old/a', undefined],
    ['old/b', 'delete', 'old/b', undefined],
    ['written', 'modify', 'written', 'new'],
  ])

  // Two at the same time tell of each change once.
  for (const _ of [1, 2]) await observing.call('begin', { id: 'run', folders: [folder], named: [], startsAt: Infinity })
  await writeFile(file('one'), '')
  // The first `end` also takes a new list of names, so `one` is known to the second and isn't told
  // again.
  expect(await observing.call('end', { id: 'run' })).toHaveLength(1)
  await writeFile(file('two'), '')
  expect(await observing.call('end', { id: 'run' })).toMatchObject([{ path: file('two') }])

  // Work that began before anybody looked is noticed, though not what there was before it.
  const startsAt = Date.now()
  // The clock of the file system is a little behind, and no command writes in its very first moment.
  do await utimes(file('two'), 1, 1)
  while ((await stat(file('two'))).ctimeMs < startsAt)
  // The file's ctime is now at or after `startsAt`, so its contents aren't kept as an earlier
  // version, yet it is late enough to be reported.
  await observing.call('begin', { id: 'late', folders: [folder], named: [], startsAt })
  expect(await observing.call('end', { id: 'late' })).toMatchObject([{ path: file('two'), kind: 'modify', before: undefined }])

  // What happened between two commands is nobody's change.
  await writeFile(file('same'), 'by the person')
  // No work is open under `run` any more, so this takes a fresh look that already holds the
  // person's text.
  await observing.call('begin', { id: 'run', folders: [folder], named: [], startsAt: Infinity })
  expect(await observing.call('end', { id: 'run' })).toEqual([])
})
