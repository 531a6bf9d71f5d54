/*
 * Exercises the group calls through a real client against a test bot with its own data folder.
 * Each test starts with a fresh group of two members, the test bot and Ada. Folder dialogs are
 * answered from a queue of picks, and the model's answers can be replaced to keep a run from
 * ending.
 */
import { mkdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

import { messageForward, type TransferDestination } from '#contract/chat/forward.ts'
import type { Group } from '#contract/groups/group.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import { startTestBot, type TestBot } from '../../testBot.ts'
import { createDataFolder } from '../../testBrain.ts'

let bot: TestBot
let group: Group
let ada: string

beforeEach(async () => {
  bot = await startTestBot()
  ada = (await bot.brain.client.call('bots.create', { name: 'Ada', description: 'Reads' })).id
  group = await bot.brain.client.call('groups.create', { name: 'Sea', botIds: [bot.id, ada] })
})
afterEach(() => bot[Symbol.asyncDispose]())

test('each topic of a group keeps the folders that it was given', async () => {
  const { client } = bot.brain
  const groupId = group.id
  await using outside = await createDataFolder()
  const folders = await Promise.all(['maps', 'tides'].map(async (name) => {
    await mkdir(join(outside.path, name))
    return realTarget(join(outside.path, name))
  }))
  // Each folder dialog takes the next pick: the added folder gets maps, the first topic choice
  // gets tides.
  bot.brain.picks.push(...folders)
  expect(await client.call('groups.folders.add', { groupId })).toMatchObject({ folders: [{ name: 'maps', role: 'primary' }] })
  const choice = await client.call('groups.topics.pickFolder', { groupId })
  // The queue is empty by now, which stands for a person who closes the dialog.
  expect(await client.call('groups.topics.pickFolder', { groupId })).toBeNull()

  const draft = { groupId, requestId: crypto.randomUUID(), selection: { primary: choice?.choiceId ?? '', readonly: [] } }
  const second = await client.call('groups.topics.create', draft)
  expect(second).toMatchObject({ folders: [{ name: 'tides', role: 'primary' }], workspaceRevision: expect.any(Number) })
  // The draft carries the same requestId, so the repeated call answers with the topic already made
  // instead of a second one.
  expect((await client.call('groups.topics.create', draft)).conversationId).toBe(second.conversationId)
  // A choice id that no dialog handed out is refused.
  await expect(client.call('groups.topics.create', { groupId, selection: { primary: crypto.randomUUID(), readonly: [] } })).rejects.toThrow('group_topic_folder_expired')
  const listed = await client.call('groups.topics.list', { groupId })
  // The new topic became the current one and has tides alone; the first keeps maps.
  expect(listed.map(({ folders: used, isCurrent = false }) => [used.map(({ name }) => name), isCurrent])).toEqual([[['tides'], true], [['maps'], false]])

  const first = { groupId, topicId: group.conversationId }
  expect(await client.call('groups.topics.switch', first)).toMatchObject({ conversationId: group.conversationId, folders: [{ name: 'maps' }] })
  // The archived topic was the current one, so the group falls back to the second topic and its
  // folders.
  expect(await client.call('groups.topics.archive', first)).toMatchObject({ conversationId: second.conversationId, folders: [{ name: 'tides' }] })
  expect(await client.call('groups.topics.list', { groupId, archived: true })).toMatchObject([{ id: group.conversationId, folders: [{ name: 'maps' }] }])
})

test('people look through a group\'s folders, and nowhere else', async () => {
  const { client } = bot.brain
  const home = join(bot.dataDir, 'groups', group.id, 'home')
  const list = (more = {}) => client.call('groups.files.list', { groupId: group.id, requestId: crypto.randomUUID(), ...more })
  // The first listing also creates the home folder, which the writes below rely on.
  expect((await list()).entries).toEqual([])
  await mkdir(join(home, 'b'))
  await writeFile(join(home, 'a.md'), 'High tide')
  await writeFile(join(home, 'c:d'), '')
  // The link leads out of the group's folder, so it may be listed but not followed.
  await symlink(bot.dataDir, join(home, 'out'))
  // Four entries exist, but c:d is left out as an unusable name, which makes the page truncated.
  // The sort keys are 0b, 1a.md and 1out, so a limit of 2 ends at a.md.
  const { rootToken, cursor, ...page } = await list({ limit: 2 })
  expect(page).toEqual({ entries: [{ name: 'b', path: 'b', kind: 'directory' }, { name: 'a.md', path: 'a.md', kind: 'file' }], truncated: true })
  // The cursor is the last key, 1a.md, and the next greater one is 1out.
  expect((await list({ cursor })).entries).toEqual([{ name: 'out', path: 'out', kind: 'blocked' }])

  const file = { groupId: group.id, requestId: crypto.randomUUID(), path: 'a.md', rootToken }
  expect(await client.call('groups.files.open', file)).toMatchObject({ preview: { path: 'a.md', rootToken } })
  expect(await client.call('groups.files.preview', file)).toMatchObject({ kind: 'markdown', text: 'High tide' })
  // The path looks as if it were below the root, yet its real target is in the data folder.
  await expect(client.call('groups.files.preview', { ...file, path: 'out/veskbot.db' })).rejects.toThrow('group_files_unavailable')
  await expect(client.call('groups.files.preview', { ...file, rootToken: 'x' })).rejects.toThrow('group_files_changed')
})

test('messages are handed on to a group, also to one that begins with them', async () => {
  const { client } = bot.brain
  const { conversationId } = await bot.ask('Where to?')
  const source = { conversationId, messageIds: (await client.call('chat.history', { botId: bot.id })).map(({ id }) => id) }
  const { hash: selectionHash } = await client.call('messages.selection', source)
  const transfer = (destination: TransferDestination) => {
    const request = { ...source, selectionHash, requestId: crypto.randomUUID(), destination }
    // Sends the same request twice at once, to show that one requestId is carried out a single
    // time.
    return Promise.all([client.call('messages.transfer', request), client.call('messages.transfer', request)])
  }
  const [known] = await transfer({ kind: 'group', groupId: group.id, topicId: group.conversationId })
  expect(known).toMatchObject({ state: 'done', groupId: group.id, conversationId: group.conversationId })
  const [made, repeated] = await transfer({ kind: 'newGroup', name: 'Trip', botIds: [bot.id, ada], coordinatorBotId: ada })
  expect(repeated).toEqual(made)
  // A second Trip would show up here if the repeated request had made its own group.
  expect((await client.call('groups.list', {})).map(({ name }) => name).toSorted()).toEqual(['Sea', 'Trip'])
  const [message] = await client.call('chat.history', { groupId: made.groupId ?? '' })
  // The question and its answer are the two messages forwarded.
  expect(message && messageForward(message)).toMatchObject({ messageCount: 2 })
})

test('a group that is dissolved ends what its members do first', async () => {
  const { client } = bot.brain
  // The answer never finishes by itself, so the run is surely still active when the group is
  // deleted.
  bot.server.answer = async function* () {
    yield 'Well'
    await new Promise(() => {})
  }
  // Listening starts before the message is sent, or the first delta could be missed.
  const begun = bot.brain.next('chat.delta')
  await client.call('chat.send', { groupId: group.id, text: 'Hello' })
  await begun
  // Deleting waits for the runs to end, so this call would hang if it did not stop them.
  await client.call('groups.delete', { groupId: group.id, confirmed: true })
  expect(await client.call('groups.list', {})).toEqual([])
  await expect(client.call('groups.get', { groupId: group.id })).rejects.toThrow('unknown_group')
})

test('an editor follows what it asked a group for, and stops it', async () => {
  const { client } = bot.brain
  const groupId = group.id
  await using outside = await createDataFolder()
  bot.brain.picks.push(outside.path)
  const choice = await client.call('groups.topics.pickFolder', { groupId })
  const { topicId } = await client.call('groups.acp.topics.create', { groupId, selection: { primary: choice?.choiceId ?? '', readonly: [] }, yolo: true })
  expect(await client.call('conversations.yolo.get', { conversationId: topicId })).toMatchObject({ enabled: true })
  // An editor may attach when its working folder is the topic's own; the root folder below is
  // refused.
  expect(await client.call('groups.acp.topics.attach', { groupId, topicId, cwd: outside.path })).toEqual({ topicId })
  await expect(client.call('groups.acp.topics.attach', { groupId, topicId, cwd: '/' })).rejects.toThrow('topic_folder_mismatch')

  const first = await client.call('groups.acp.send', { groupId, topicId, text: 'Hello' })
  const snapshot = () => client.call('groups.acp.snapshot', first)
  // Sending returns before the answer is complete, so the snapshot is polled until no run is
  // active.
  await expect.poll(snapshot).toMatchObject({ ...first, state: 'completed', complete: true, terminal: true, drained: true, activeRunIds: [] })

  bot.server.answer = async function* () {
    yield 'Well'
    await new Promise(() => {})
  }
  const begun = bot.brain.next('chat.delta')
  const second = await client.call('groups.acp.send', { groupId, topicId, text: 'Go on' })
  await begun
  // The endless answer keeps this run active, so the snapshot has to name it.
  expect(await client.call('groups.acp.snapshot', second)).toMatchObject({ state: 'running', terminal: false, activeRunIds: [second.runId] })
  // Cancelling answers with the run already ended, not merely asked to stop.
  expect(await client.call('groups.acp.cancel', second)).toMatchObject({ state: 'cancelled', terminal: true, drained: true })
  await client.call('groups.acp.topics.archive', { groupId, topicId })
  // An archived topic takes no further messages.
  await expect(client.call('groups.acp.send', { groupId, topicId, text: 'Hello' })).rejects.toThrow('group_topic_stale')
})
