/*
 * Runs the snapshot store on real files in a fresh temporary folder for each test. Opening another
 * store on the same folder stands for the next start, since the cleared flag and the remembered
 * folder live in the store object. The tests cover the round trip, files that are refused,
 * clearing, and a swapped folder.
 */
import { chmod, link, mkdir, mkdtemp, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'

import { createRedactor } from '../log/redactor.ts'
import { createStartupSnapshotStore } from './startupSnapshotStore.ts'

const snapshot: StartupSnapshot = { version: 1, language: 'system', theme: 'dark', entries: [], inboxCount: 3 }
const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }

let parent = ''
let folder = ''
let file = ''
beforeEach(async () => {
  parent = await mkdtemp(join(tmpdir(), 'display-'))
  // Not created here, so the first save has to make it.
  folder = join(parent, 'gui-display')
  file = join(folder, 'startup-display.json')
})
afterEach(() => rm(parent, { recursive: true }))

const openStore = () => createStartupSnapshotStore(folder, logger, createRedactor())

test('a saved snapshot is private, free of secrets, and read at the next start', async () => {
  const store = openStore()
  expect(await store.read()).toBeNull()
  const secret = `sk-${'a'.repeat(32)}`
  await store.save({ ...snapshot, entries: [{ key: 'dm:1', name: `Key ${secret}`, unread: false }] })
  expect((await stat(file)).mode & 0o777).toBe(0o600)
  expect(await openStore().read()).toEqual({ ...snapshot, entries: [{ key: 'dm:1', name: 'Key [REDACTED]', unread: false }] })
  expect(await readdir(folder)).toEqual(['startup-display.json'])
  await expect(store.save({ ...snapshot, more: 1 })).rejects.toThrow()
})

test('what others could have touched is not read', async () => {
  await openStore().save(snapshot)
  // Readable by the group, which is enough for a refusal.
  await chmod(file, 0o640)
  expect(await openStore().read()).toBeNull()
  await chmod(file, 0o600)
  // The mode is right again, but a second hard link raises the link count to 2.
  await link(file, join(parent, 'second'))
  expect(await openStore().read()).toBeNull()
})

test('clearing removes leftovers and stays in force, also for a save that was asked for before', async () => {
  const store = openStore()
  await store.save(snapshot)
  // Fits the pattern of the store's own temporary files, unlike `other`, which must survive.
  const leftover = join(folder, 'startup-display-0a1b2c3d-0000-4000-8000-000000000000.tmp')
  await writeFile(leftover, '')
  await writeFile(join(folder, 'other'), '')
  // The save is asked for first, but clear() sets its flag before it awaits anything, so the write
  // stops or its file is removed by the clearing queued behind it.
  await Promise.all([store.save(snapshot), store.clear()])
  expect(await readdir(folder)).toEqual(['other'])
  await store.save(snapshot)
  expect(await store.read()).toBeNull()
  expect(await readdir(folder)).toEqual(['other'])
})

test('a folder that was replaced is left alone', async () => {
  const store = openStore()
  await store.save(snapshot)
  // The old folder goes on existing under another name, so its inode can't be reused for the new
  // one.
  await rename(folder, join(parent, 'moved'))
  await mkdir(folder)
  await writeFile(file, '{}')
  expect(await store.read()).toBeNull()
  await expect(store.clear()).rejects.toThrow('startup_cache_directory_changed')
  expect(await readdir(folder)).toEqual(['startup-display.json'])
})
