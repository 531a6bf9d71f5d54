/*
 * Runs the folder calls against a test Bot with real folders on disk, since picking, attaching and
 * the check for a missing folder all depend on actual paths. Both tests put paths into the brain's
 * queue of picks, which stands in for the person's dialog.
 */
import { mkdir, mkdtemp, realpath, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { startTestBot, type TestBot } from '../../testBot.ts'

let bot: TestBot
let folder: string
beforeEach(async () => {
  bot = await startTestBot()
  // The system's temporary folder may itself be a link, so its real path is taken before paths are
  // compared.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'workplaces-')))
  for (const name of ['work', 'notes']) await mkdir(join(folder, name))
})
afterEach(async () => {
  await bot[Symbol.asyncDispose]()
  await rm(folder, { recursive: true })
})

/**
 * Queues the answer before the call that opens the dialog, and gives the id of the registered
 * folder.
 */
async function pick(path: string): Promise<string> {
  bot.brain.picks.push(path)
  const picked = await bot.brain.client.call('workplaces.pick', { botId: bot.id })
  return picked.folder?.id ?? ''
}

test('a topic works in the folders that the person chose for it, and the next one begins with them', async () => {
  const { client } = bot.brain
  const botId = bot.id
  const [work, notes] = [await pick(join(folder, 'work')), await pick(join(folder, 'notes'))]
  // Picking the same path again gives the same id and no second folder.
  expect(await pick(join(folder, 'work'))).toBe(work)
  const { id: topicId } = await client.call('topics.create', { botId })
  const chosen = await client.call('topics.workplace.update', { botId, topicId, selection: { primary: work, readonly: [notes] } })
  expect(chosen).toMatchObject({ folderId: work, revision: 1, busy: false, readonly: [notes], workplace: { currentId: work } })
  expect(chosen.workplace.folders).toMatchObject([{ name: 'work', role: 'primary' }, { name: 'notes', role: 'readonly' }])
  expect(await client.call('topics.list', { botId, currentOnly: true })).toMatchObject([{ id: topicId, workplaceFolderName: 'work' }])
  expect((await client.call('topics.workplace.initial', { botId })).selection).toEqual({ primary: work, readonly: [notes] })
  expect(await client.call('topics.acp.attach', { botId, topicId, cwd: join(folder, 'work') })).toEqual({ topicId })
  // The parent holds both chosen folders but lies in neither.
  await expect(client.call('topics.acp.attach', { botId, topicId, cwd: folder })).rejects.toThrow('topic_folder_mismatch')

  // Forgetting succeeds although a topic still works there; inUse counts that one topic.
  expect(await client.call('workplaces.forget', { botId, folderId: work })).toEqual({ ok: true, inUse: 1 })
  expect((await client.call('workplaces.used', { botId })).folders).toMatchObject([{ name: 'notes', topicCount: 1, topics: [{ id: topicId }] }])
  // notes moves from readonly to primary, so readonly ends up empty. This is the second change,
  // hence revision 2.
  expect(await client.call('topics.workplace.set', { botId, topicId, folderId: notes })).toMatchObject({ folderId: notes, readonly: [], revision: 2 })
  await rm(join(folder, 'notes'), { recursive: true })
  await expect(client.call('topics.workplace.get', { botId, topicId })).rejects.toThrow('workplace_folder_missing')

  // Listening starts before the message is sent, so the error can't slip by unseen.
  const failed = bot.brain.next('chat.error')
  await client.call('chat.send', { botId, topicId, text: 'Go on' })
  expect(await failed).toMatchObject({ code: 'workplace_unavailable' })
  // With the folder gone, the run failed before anything was asked of the model's server.
  expect(bot.server.requests).toEqual([])
})

test('what no Bot may read can\'t be its folder, and a cancelled dialog is no failure', async () => {
  for (const path of ['/', bot.dataDir]) await expect(pick(path)).rejects.toThrow('protected_path')
  // The loop's calls have used up the queued picks, so this dialog has no answer and counts as
  // cancelled.
  expect(await bot.brain.client.call('workplaces.pick', { botId: bot.id })).toEqual({ folder: null })
})
