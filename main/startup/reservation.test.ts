import { spawnSync } from 'node:child_process'
import { chmodSync, existsSync, mkdtempSync, readFileSync, readdirSync, renameSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { readDescriptor } from './descriptor.ts'
import { reserveDescriptor } from './reservation.ts'

let dataDir: string
const inFolder = (name: string): string => join(dataDir, 'background-runtime', name)

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'own-'))
})
afterEach(() => rmSync(dataDir, { recursive: true, force: true }))

const deadPid = (): number => spawnSync(process.execPath, ['--version']).pid

/** Leaves the folder as an owner does that was killed. */
async function abandon(changes: { pid: number; utilityPid: number }): Promise<void> {
  const { descriptor } = await reserveDescriptor({ dataDir, version: '1' })
  const claimed = { ...descriptor, ...changes }
  rmSync(inFolder('owner.json'))
  writeFileSync(inFolder('owner.lock'), JSON.stringify({ ...claimed, utilityPid: null }))
  writeFileSync(inFolder('owner.json'), JSON.stringify(claimed), { mode: 0o600 })
}

test('one owner at a time publishes itself and its brain, and gives the folder free', async () => {
  const owner = await reserveDescriptor({ dataDir, version: '1' })
  expect(await readDescriptor(dataDir)).toEqual(owner.descriptor)
  expect(statSync(inFolder('owner.json')).mode & 0o777).toBe(0o600)
  await expect(reserveDescriptor({ dataDir, version: '1', writerLock: true })).rejects.toThrow('EEXIST')

  await Promise.all([owner.utility(11), owner.utility(12), owner.clearUtility(11)])
  expect((await readDescriptor(dataDir)).utilityPid).toBe(12)
  await owner.clearUtility(12)
  expect(owner.descriptor.utilityPid).toBeNull()

  await Promise.all([owner.release(), owner.release()])
  expect(existsSync(inFolder('owner.json')) || existsSync(inFolder('owner.lock'))).toBe(false)
  await (await reserveDescriptor({ dataDir, version: '2' })).release()
})

test('an owner whose folder was removed can still end', async () => {
  const owner = await reserveDescriptor({ dataDir, version: '1' })
  await owner.utility(11)
  rmSync(dataDir, { recursive: true })
  await expect(owner.utility(12)).rejects.toThrow('background_owner_changed')
  await owner.clearUtility(11)
  expect(owner.descriptor.utilityPid).toBeNull()
  await owner.release()
})

test('the claim of a dead owner is taken over, but only with the lock and only when its brain is dead too', async () => {
  const pid = deadPid()
  await abandon({ pid, utilityPid: process.pid })
  await expect(reserveDescriptor({ dataDir, version: '2', writerLock: true })).rejects.toThrow('EEXIST')

  rmSync(inFolder('owner.json'))
  rmSync(inFolder('owner.lock'))
  await abandon({ pid, utilityPid: deadPid() })
  await expect(reserveDescriptor({ dataDir, version: '2' })).rejects.toThrow('EEXIST')
  const successor = await reserveDescriptor({ dataDir, version: '2', writerLock: true })
  expect(await readDescriptor(dataDir)).toEqual(successor.descriptor)
})

test('a claim that was never published, and one whose process ids belong to others since, are taken over', async () => {
  await reserveDescriptor({ dataDir, version: '1' })
  rmSync(inFolder('owner.json'))
  writeFileSync(inFolder('owner.lock'), '')
  await reserveDescriptor({ dataDir, version: '2', writerLock: true })

  // As after a restart of the machine: the ids are in use, but by processes that are younger than the record.
  const touched = spawnSync('touch', ['-d', '2001-01-01', inFolder('owner.json')])
  expect(touched.status).toBe(0)
  await reserveDescriptor({ dataDir, version: '3', writerLock: true })
  expect((await readDescriptor(dataDir)).version).toBe('3')
})

test.each<[string, () => void, string]>([
  ['a folder open to others', () => chmodSync(inFolder('.'), 0o750), 'background_descriptor_permissions'],
  ['a file open to others', () => chmodSync(inFolder('owner.json'), 0o640), 'background_descriptor_permissions'],
  [
    'a link',
    () => {
      renameSync(inFolder('owner.json'), inFolder('other'))
      symlinkSync(inFolder('other'), inFolder('owner.json'))
    },
    'background_descriptor_permissions',
  ],
  ['too much text', () => writeFileSync(inFolder('owner.json'), ' '.repeat(4097)), 'background_descriptor_permissions'],
  [
    'a socket elsewhere',
    () => {
      const text = readFileSync(inFolder('owner.json'), 'utf8')
      writeFileSync(inFolder('owner.json'), text.replace('background-runtime', 'elsewhere'))
    },
    'background_endpoint_invalid',
  ],
])('a reader refuses %s', async (_, spoil, reason) => {
  await reserveDescriptor({ dataDir, version: '1' })
  spoil()
  await expect(readDescriptor(dataDir)).rejects.toThrow(reason)
})

test('a data folder whose socket would have too long a path is refused and left as it is', async () => {
  const deep = join(dataDir, 'x'.repeat(71 - dataDir.length - 1))
  spawnSync('mkdir', [deep])
  await expect(reserveDescriptor({ dataDir: deep, version: '1' })).rejects.toThrow('background_socket_path_too_long')
  expect(readdirSync(deep)).toEqual([])
})
