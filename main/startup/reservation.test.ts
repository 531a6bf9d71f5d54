/*
 * Exercises the claim on a data folder with real files: each test gets a fresh temporary folder,
 * reserves it, often spoils or removes something in it, and then looks at what a reader or a
 * second owner makes of that. The claim file decides who may own the folder, while the published
 * record is what readers parse. Several tests leave their reservation unreleased on purpose, since
 * that is how a crashed owner looks to the next one.
 */
import { spawnSync } from 'node:child_process'
import { chmodSync, existsSync, mkdtempSync, readFileSync, readdirSync, renameSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { lockBrain } from './brainLock.ts'
import { readDescriptor } from './descriptor.ts'
import { reserveDescriptor } from './reservation.ts'

let dataDir: string
/**
 * Reads dataDir when called, so the closures in the test tables, built before any folder exists,
 * still reach the folder of the running test.
 */
const inFolder = (name: string): string => join(dataDir, 'background-runtime', name)

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'own-'))
})
afterEach(() => rmSync(dataDir, { recursive: true, force: true }))

test('one owner at a time publishes itself and its brain, and gives the folder free', async () => {
  const owner = await reserveDescriptor({ dataDir, version: '1' })
  expect(await readDescriptor(dataDir)).toEqual(owner.descriptor)
  expect(statSync(inFolder('owner.json')).mode & 0o777).toBe(0o600)
  // The claim is created exclusively, so even the same process fails on it while the first
  // reservation stands.
  await expect(reserveDescriptor({ dataDir, version: '1' })).rejects.toThrow('EEXIST')

  // Started without waiting in between, yet run one after the other: 11 is published, 12 replaces
  // it, and clearing 11 then finds 12 and leaves it alone.
  await Promise.all([owner.utility(11), owner.utility(12), owner.clearUtility(11)])
  expect((await readDescriptor(dataDir)).utilityPid).toBe(12)
  await owner.clearUtility(12)
  expect(owner.descriptor.utilityPid).toBeNull()

  // The second call joins the release that is already under way.
  await Promise.all([owner.release(), owner.release()])
  expect(existsSync(inFolder('owner.json')) || existsSync(inFolder('owner.lock'))).toBe(false)
  await (await reserveDescriptor({ dataDir, version: '2' })).release()
})

test('a folder that hands its group on can be served, too', async () => {
  // On Linux a folder made below this one inherits the set-group-id bit and comes out as 0o2700,
  // which is not exactly 0o700 until the reservation corrects it.
  chmodSync(dataDir, 0o2700)
  const owner = await reserveDescriptor({ dataDir, version: '1' })
  expect(await readDescriptor(dataDir)).toEqual(owner.descriptor)
})

test('an owner whose folder was removed can still end', async () => {
  const owner = await reserveDescriptor({ dataDir, version: '1' })
  await owner.utility(11)
  rmSync(dataDir, { recursive: true })
  // The refused call leaves 11 as the remembered id, so clearing 11 still matches. With the record
  // gone, that changes only the memory and writes no file.
  await expect(owner.utility(12)).rejects.toThrow('background_owner_changed')
  await owner.clearUtility(11)
  expect(owner.descriptor.utilityPid).toBeNull()
  await owner.release()
})

test('the claim of a dead owner is taken over, but only with the lock and only when its brain is dead too', async () => {
  // The recorded brain id belongs to this living test process, yet the takeover below succeeds:
  // the brain's lock is asked, not the id.
  await (await reserveDescriptor({ dataDir, version: '1' })).utility(process.pid)
  const brain = lockBrain(dataDir)
  await expect(reserveDescriptor({ dataDir, version: '2', writerLock: true })).rejects.toThrow('EEXIST')
  brain?.release()
  await expect(reserveDescriptor({ dataDir, version: '2' })).rejects.toThrow('EEXIST')
  const successor = await reserveDescriptor({ dataDir, version: '2', writerLock: true })
  expect(await readDescriptor(dataDir)).toEqual(successor.descriptor)
})

test.each<[string, () => void]>([
  ['was never published', () => rmSync(inFolder('owner.json'))],
  ['is empty', () => ['owner.json', 'owner.lock'].forEach((name) => writeFileSync(inFolder(name), ''))],
  ['others could write', () => chmodSync(inFolder('owner.json'), 0o666)],
  ['came with a data folder that has moved', () => writeFileSync(inFolder('owner.json'), moved(readFileSync(inFolder('owner.json'), 'utf8')))],
])('a record that %s keeps no owner from starting', async (_, spoil) => {
  await reserveDescriptor({ dataDir, version: '1' })
  spoil()
  // Staleness rests on the claim being a plain file of this user and on the brain's lock, so the
  // spoiled contents are never parsed.
  await reserveDescriptor({ dataDir, version: '2', writerLock: true })
  expect((await readDescriptor(dataDir)).version).toBe('2')
})

const moved = (text: string): string => text.replace('background-runtime', 'elsewhere')

test.each<[string, () => void, string]>([
  ['a folder open to others', () => chmodSync(inFolder('.'), 0o750), 'background_descriptor_permissions'],
  ['a file open to others', () => chmodSync(inFolder('owner.json'), 0o640), 'background_descriptor_permissions'],
  [
    'a link',
    () => {
      // Contents and mode stay as they were, which leaves the link itself as the only ground for
      // refusal.
      renameSync(inFolder('owner.json'), inFolder('other'))
      symlinkSync(inFolder('other'), inFolder('owner.json'))
    },
    'background_descriptor_permissions',
  ],
  ['too much text', () => writeFileSync(inFolder('owner.json'), ' '.repeat(4097)), 'background_descriptor_permissions'],
  ['a socket elsewhere', () => writeFileSync(inFolder('owner.json'), moved(readFileSync(inFolder('owner.json'), 'utf8'))), 'background_endpoint_invalid'],
])('a reader refuses %s', async (_, spoil, reason) => {
  await reserveDescriptor({ dataDir, version: '1' })
  spoil()
  await expect(readDescriptor(dataDir)).rejects.toThrow(reason)
})

test('a data folder whose socket would have too long a path is refused and left as it is', async () => {
  // Makes the whole path 71 characters long: a dataDir of 15 gets a slash and 55 letters.
  const deep = join(dataDir, 'x'.repeat(71 - dataDir.length - 1))
  spawnSync('mkdir', [deep])
  await expect(reserveDescriptor({ dataDir: deep, version: '1' })).rejects.toThrow('background_socket_path_too_long')
  // The socket path is measured before the runtime folder is created, hence nothing is left
  // behind.
  expect(readdirSync(deep)).toEqual([])
})
