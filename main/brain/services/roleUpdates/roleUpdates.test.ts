/*
 * Plays role updates through the client of a test brain, with the versions of the `writer` role
 * swapped for a list that the tests extend. Bots follow at start, so `release` restarts the brain
 * on the same data folder to make a new version take effect. Each test makes its Bots at version
 * 1, releases one or two more and reads back norms, permissions and version number.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import type { RoleVersion } from '#builtin/role.ts'
import { roles } from '#builtin/roles/index.ts'

import { createDataFolder, startTestBrain, type TestBrain } from '../../testBrain.ts'

const WAIT = { timeout: 30_000 }
let versions: [RoleVersion, ...RoleVersion[]]

const version = (rule: string, permissions: RoleVersion['permissions']): RoleVersion => ({ norms: { zh: [`${rule}中`], en: [rule] }, permissions })
let folder: Awaited<ReturnType<typeof createDataFolder>>
let brain: TestBrain
beforeEach(async () => {
  versions = [version('Be short', { web: 'never', run_command: 'ask' })]
  // The getter reads the variable at each access, so versions pushed later are seen without a new
  // mock.
  const published = vi.spyOn(roles.find(({ id }) => id === 'writer')!, 'versions', 'get').mockImplementation(() => versions)
  folder = await createDataFolder()
  brain = await startTestBrain(folder.path)
  await brain.client.call('settings.set', { language: 'en' })
  return async () => {
    published.mockRestore()
    await brain.stop()
    await folder[Symbol.asyncDispose]()
  }
})
// An update that fails at start is caught and logged rather than thrown, so it would show here.
// `release` assigns a new brain, which makes this the log of the one started last.
afterEach(() => expect(brain.log).toEqual([]))

const make = async (): Promise<string> => (await brain.client.call('builtin.createBot', { roleId: 'writer' })).bot.id
/**
 * The version is added while no brain runs, so the next start is the first to see it.
 */
async function release(next: RoleVersion): Promise<void> {
  await brain.stop()
  versions.push(next)
  brain = await startTestBrain(folder.path)
}
const read = async (botId: string) => (await brain.client.call('bots.profile', { botId })).bot

test('a Bot follows its role by itself, except where the person changed it and where it would be allowed more', async () => {
  const [plain, own] = [await make(), await make()]
  await brain.client.call('bots.update', { botId: own, norms: 'Mine' })
  expect(await brain.client.call('builtin.update.preview', { botId: plain })).toBeNull()
  await release(version('Be clear', { web: 'ask', run_command: 'never' }))

  // Polls until the preview is no longer null.
  const preview = (await vi.waitUntil(() => brain.client.call('builtin.update.preview', { botId: plain }), WAIT))!
  // Norms and the stricter `run_command` went through by themselves. `web` would go from `never`
  // to `ask`, so it waits, and the version stays at 1 although most of the update is in place.
  expect(await read(plain)).toMatchObject({ norms: '- Be clear', permissionOverrides: { web: 'never', run_command: 'never' }, role: { version: 1 } })
  expect(preview).toMatchObject({ state: 'available', fromVersion: 1, toVersion: 2, changes: [{ item: 'permission', category: 'web', from: 'never', to: 'ask' }], kept: [] })
  expect(await read(own)).toMatchObject({ norms: 'Mine', permissionOverrides: { run_command: 'never' } })
  // Norms that the person wrote are kept and listed, while the permissions still follow.
  expect(await brain.client.call('builtin.update.preview', { botId: own })).toMatchObject({ kept: [{ item: 'norms', reason: 'changed' }] })

  const { toVersion, revision } = preview
  // The edit alters the update and with it the revision, so the one seen before is turned down.
  // Putting the very same text back gives the same hash, and the old revision counts again.
  await brain.client.call('bots.update', { botId: plain, norms: 'Changed meanwhile' })
  await expect(brain.client.call('builtin.update.apply', { botId: plain, toVersion, revision })).rejects.toThrow('builtin_update_changed')
  await brain.client.call('bots.update', { botId: plain, norms: '- Be clear' })
  await brain.client.call('builtin.update.apply', { botId: plain, toVersion, revision })
  expect(await read(plain)).toMatchObject({ permissionOverrides: { web: 'ask', run_command: 'never' }, role: { version: 2 } })
})

test('two updates, of which the first one waited in part, go back to what was there before both', async () => {
  const botId = await make()
  await release(version('Be clear', { web: 'ask', run_command: 'never' }))
  await vi.waitUntil(async () => (await read(botId)).norms === '- Be clear', WAIT)
  await release(version('Be kind', { web: 'never', run_command: 'never' }))
  // Version 3 wants `web` at `never`, which the Bot still has, so nothing waits any more and it
  // gets from 1 to 3 in one step.
  expect(await vi.waitUntil(() => brain.client.call('builtin.update.preview', { botId }), WAIT)).toMatchObject({ state: 'current' })
  expect(await read(botId)).toMatchObject({ norms: '- Be kind', role: { version: 3 } })
  expect(await brain.client.call('builtin.update.restore', { botId })).toEqual({ ok: true, failed: [] })
  // The second step also started from version 1, so its record was joined with the first: norms go
  // back to the first text, not to the one in between, and `run_command` returns to `ask` though
  // only the first step changed it.
  expect(await read(botId)).toMatchObject({ norms: '- Be short', permissionOverrides: { web: 'never', run_command: 'ask' }, role: { version: 1 } })
})

test('what an update replaced comes back, but for what was changed since, and that version is not taken over again', async () => {
  const botId = await make()
  await release(version('Be clear', { web: 'never', run_command: 'never' }))
  expect(await vi.waitUntil(() => brain.client.call('builtin.update.preview', { botId }), WAIT)).toMatchObject({ state: 'current', restorable: true })
  await brain.client.call('bots.update', { botId, norms: 'Mine' })
  expect(await brain.client.call('builtin.update.restore', { botId })).toEqual({ ok: true, failed: [{ item: 'norms', action: 'keep', reason: 'changed' }] })
  // The version goes back to 1 even though the person's norms stay.
  const restored = { norms: 'Mine', permissionOverrides: { run_command: 'ask' }, role: { version: 1 } }
  expect(await read(botId)).toMatchObject(restored)

  // A start is when the Bot would follow again. The declined mark holds it back, yet the update
  // remains on offer.
  await brain.stop()
  brain = await startTestBrain(folder.path)
  expect(await brain.client.call('builtin.update.preview', { botId })).toMatchObject({ state: 'available', dismissed: true })
  expect(await read(botId)).toMatchObject(restored)
})
