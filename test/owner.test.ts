/*
 * Starts real owner processes on a throwaway data folder, attaches clients to them, and checks how
 * an owner serves, ends and is replaced. Each test makes its folder first, then the owner, then
 * the client; `using` disposes in the reverse order, so the client goes before the process and the
 * process before the folder. What a test expects of an ending it awaits through `ended`, where 0
 * means the owner left by itself and null that a signal killed it.
 */
import { spawnSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import { readDescriptor } from '#main/startup/descriptor.ts'
import { processAlive } from '#main/startup/processes.ts'
import { sleep } from '#platform/base/wait.ts'

import { attachClient } from './client.ts'
import { createDataFolder, startOwner, startProgram } from './owner.ts'

test('one owner serves the brain to its clients, and ends in order', async () => {
  await using folder = await createDataFolder()
  await using owner = startOwner(folder.path)
  using client = await attachClient(folder.path)
  expect(client.descriptor).toMatchObject({ pid: owner.pid, utilityPid: expect.any(Number) })
  expect(await client.brain.call('app.getInfo')).toMatchObject({ version: client.descriptor.version })
  expect(await client.control({ type: 'island-open', key: 'chat' })).toBeNull()
  // The id is random, so it names no known import: turning it down with `botIds: null` still
  // succeeds, while choosing a Bot for it is rejected as invalid parameters.
  const gone = { type: 'provider-import-decide', decision: { id: randomUUID(), botIds: null } } as const
  expect(await client.control(gone)).toEqual({ ok: true })
  await expect(client.control({ ...gone, decision: { id: gone.decision.id, botIds: [randomUUID()] } })).rejects.toMatchObject({
    code: RpcErrorCodes.invalidParams,
  })

  using other = await attachClient(folder.path)
  // Listens before the setting is written, since an event sent earlier than the listener would be
  // missed and the test would hang.
  const changed = new Promise((resolve) => other.brain.on('settings.changed', resolve))
  const settings = await client.brain.call('settings.get')
  // Picks a theme that differs from the stored one, so something really changes: 'dark' becomes
  // 'light', anything else 'dark'.
  await client.brain.call('settings.set', { theme: settings.theme === 'dark' ? 'light' : 'dark' })
  await changed

  await using second = startOwner(folder.path)
  expect(await second.ended).toBe(0)

  process.kill(owner.pid, 'SIGTERM')
  expect(await owner.ended).toBe(0)
  await client.closed
  // The folder itself has to remain, as reading a missing one would throw; only its contents are
  // gone.
  expect(readdirSync(join(folder.path, 'background-runtime'))).toEqual([])
})

test('what was stored survives when every process is killed, and the next owner takes over', async () => {
  await using folder = await createDataFolder()
  await using killed = startOwner(folder.path)
  using client = await attachClient(folder.path)
  await client.brain.call('settings.set', { theme: 'dark' })
  const brain = client.descriptor.utilityPid ?? expect.fail('No brain was published')
  // SIGKILL can't be handled, so neither process gets to store or tidy up anything.
  process.kill(brain, 'SIGKILL')
  process.kill(killed.pid, 'SIGKILL')
  await killed.ended
  // The brain is no child of the test, which therefore gets no exit event for it and has to poll.
  await vi.waitFor(() => expect(processAlive(brain)).toBe(false))

  await using owner = startOwner(folder.path)
  using again = await attachClient(folder.path)
  expect(again.descriptor.pid).toBe(owner.pid)
  expect(await again.brain.call('settings.get')).toMatchObject({ theme: 'dark' })
  await again.control({ type: 'stop-service' })
  expect(await owner.ended).toBe(0)
})

test('a record that was damaged keeps no owner from ending, and none from starting', async () => {
  await using folder = await createDataFolder()
  await using owner = startOwner(folder.path)
  using client = await attachClient(folder.path)
  writeFileSync(join(folder.path, 'background-runtime', 'owner.json'), '')
  process.kill(owner.pid, 'SIGTERM')
  expect(await owner.ended).toBe(0)
  await client.closed

  await using next = startOwner(folder.path)
  // Waits for the pid of the new owner, because a descriptor that merely reads well could belong
  // to another one; a failed read is tried again too.
  await vi.waitFor(async () => expect(await readDescriptor(folder.path)).toMatchObject({ pid: next.pid }), { timeout: 60_000 })
  using again = await attachClient(folder.path)
  await again.control({ type: 'stop-service' })
  expect(await next.ended).toBe(0)
})

test('an owner whose window was given up before it could attach ends as well', async () => {
  await using folder = await createDataFolder()
  // `spawnSync` returns once the process has ended, which leaves the pid of a window that is
  // already gone.
  const { pid } = spawnSync(process.execPath, ['--version'])
  await using owner = startProgram(folder.path, ['--veskbot-background', '--veskbot-from-gui', `--veskbot-gui-pid=${pid}`])
  expect(await Promise.race([owner.ended, sleep(30_000)])).toBe(0)
}, 60_000)
