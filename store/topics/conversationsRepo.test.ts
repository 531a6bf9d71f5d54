/*
 * Checks which topic is current, which ones lists show, and which sessions, models and folders a
 * topic has, against a store with one Bot. `addTopic` and `insertRow` write rows directly, to get
 * fixed times and archived, internal or imported topics without the steps that normally lead
 * there. Both `store` and `bot` are replaced before each test, so helpers must read them when
 * called and not keep them.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'

import type { Store } from '../store.ts'
import { createBot, createGroup, createTestStore, insertRow, type Row } from '../testStore.ts'

const at = '2026-01-01T00:00:00.000Z'
let store: Store
let bot: Bot
beforeEach((test) => {
  store = createTestStore(test)
  bot = createBot(store)
})

/** A topic last updated on that day of the month. */
function addTopic(day: number, row: Row = {}): string {
  const time = `2026-01-${String(day).padStart(2, '0')}T00:00:00.000Z`
  // Skips what `create` does besides, so such a topic brings no sidebar entry and no folder
  // selection. `row` comes last and can replace any default.
  return insertRow(store, 'conversations', { kind: 'dm', bot_id: bot.id, created_at: time, updated_at: time, ...row })
}
const currentId = (): string | undefined => store.topics.currentDmIfPresent(bot.id)?.id

test('the current topic is the chosen one, else the newest that is not a routine\'s', () => {
  expect(currentId()).toBeUndefined()
  // The lookup only asks whether `routine_id` is set, so the Bot's id will do.
  const routine = addTopic(3, { routine_id: bot.id })
  // A routine's topic is still better than none when the Bot has no other.
  expect(currentId()).toBe(routine)
  const older = addTopic(1)
  const newer = addTopic(2)
  // The routine's topic is from the 3rd and this one from the 2nd, yet it wins, as the newest
  // without a routine.
  expect(currentId()).toBe(newer)
  store.topics.switchTopic(bot.id, older)
  expect(currentId()).toBe(older)

  store.topics.archive(older)
  // An archived choice gives no current topic at all, although two others are active.
  expect(currentId()).toBeUndefined()
  // `ensureDm` goes by order of insertion, not by date: the routine's topic has the latest day but
  // was added first.
  expect(store.topics.currentDm(bot.id).id).toBe(routine)
  expect(() => store.topics.switchTopic(bot.id, older)).toThrow('Unknown topic')
  store.topics.remove(older)
  // The setting still names the removed topic, but `get` finds nothing for it, so the newest topic
  // counts again.
  expect(currentId()).toBe(newer)
})

test('a Bot without an active topic gets one, with its session and its place in the sidebar', () => {
  const topic = store.topics.currentDm(bot.id)
  expect(topic).toMatchObject({ kind: 'dm', botId: bot.id, title: '', workplaceFolderId: 'home', workplaceRevision: 0 })
  expect(store.topics.currentDm(bot.id).id).toBe(topic.id)
  expect(store.topics.update(topic.id, { veskSessionFile: 'a.jsonl' })?.veskSessionFile).toBe('a.jsonl')
  // `update` writes the path to the topic and to the Bot's session, and null below clears both.
  expect(store.botSessions.list(topic.id)).toEqual([{ botId: bot.id, veskSessionFile: 'a.jsonl' }])
  store.topics.update(topic.id, { veskSessionFile: null })
  expect(store.botSessions.get(bot.id, topic.id)).toBeUndefined()
  // The entry is keyed by Bot, not by topic, and a conflict is ignored, so further topics add
  // none.
  expect(store.database.all('SELECT conversation_key AS key FROM sidebar_entries')).toEqual([{ key: `dm:${bot.id}` }])
})

test('lists leave out archived and internal topics and those of an unfinished import', () => {
  const [visible, archived] = [addTopic(1), addTopic(2, { archived_at: at })]
  addTopic(3, { internal_task_id: 't' })
  const job = insertRow(store, 'import_jobs', { state: 'running' })
  const imported = addTopic(4, { import_id: job, import_source: 'codex' })
  // `topics` drops archived and imported topics; `list` keeps archived ones and goes by order of
  // insertion.
  expect(store.topics.topics(bot.id).map(({ id }) => id)).toEqual([visible])
  expect(store.topics.list(bot.id).map(({ id }) => id)).toEqual([visible, archived])
  store.database.run("UPDATE import_jobs SET state = 'completed'")
  expect(store.topics.get(imported)?.importSource).toBe('codex')
  // The state stays 'completed' here, so the cleanup phase alone hides the topic again.
  store.database.run("UPDATE import_jobs SET cleanup_phase = 'undoing'")
  expect(store.topics.get(imported)).toBeUndefined()
})

test('a group has one current topic and its threads', () => {
  const { groupId, topicId } = createGroup(store, [bot, createBot(store, 'Bob')])
  const second = store.topics.createGroup(groupId)
  expect(store.topics.forGroup(groupId)?.id).toBe(second.id)
  const thread = store.topics.createGroup(groupId, topicId)
  expect(thread).toMatchObject({ kind: 'thread', threadOf: topicId })
  expect(store.topics.threads(groupId).map(({ id }) => id)).toEqual([thread.id])
  // Only a main topic replaces the group's current one; making a thread leaves it alone.
  expect(store.topics.forGroup(groupId)?.id).toBe(second.id)
  // A parent must be of kind 'group', so threads can't be nested.
  expect(() => store.topics.createGroup(groupId, thread.id)).toThrow('Invalid thread parent')
  expect(() => store.topics.update(thread.id, { veskSessionFile: 'x' })).toThrow('Group sessions')
})

test('only a current member has a session in a group\'s topic', () => {
  const { topicId } = createGroup(store, [bot])
  const set = (): void => store.botSessions.set(bot.id, topicId, 'a.jsonl')
  set()
  store.database.run('UPDATE group_members SET left_at = ?', at)
  expect(set).toThrow('does not belong')
  // The Bot has already left, yet the error is about the path: that is checked before membership.
  expect(() => store.botSessions.set(bot.id, topicId, '')).toThrow('Empty session path')
})

test('a run takes the model of its task, else of its topic, else of the topic above', () => {
  const { groupId, topicId } = createGroup(store, [bot])
  const thread = store.topics.createGroup(groupId, topicId).id
  const taskId = insertRow(store, 'group_tasks', {
    group_id: groupId,
    thread_conversation_id: thread,
    topic_conversation_id: topicId,
    assignee_bot_id: bot.id,
    created_by_bot_id: bot.id,
    title: 't',
    instructions: 'i',
    created_at: at,
    model_override: '{"provider":"task","id":"m"}',
  })
  const scope = { botId: bot.id, conversationId: thread, groupId }
  // Without a task id the query compares with null, so no task matches and the topic's own model
  // is next.
  const provider = (taskOf?: string): string | undefined => store.topics.runModelOverride({ ...scope, taskId: taskOf })?.provider
  expect([provider(), provider(taskId)]).toEqual([undefined, 'task'])
  store.topics.setTopicModel(topicId, { provider: 'parent', id: 'm' })
  // The thread has no model of its own yet, so its parent's applies.
  expect(provider()).toBe('parent')
  store.topics.setTopicModel(thread, { provider: 'own', id: 'm' })
  expect([provider(), provider(taskId)]).toEqual(['own', 'task'])
  // Without `groupId` the query finds no row: the thread is not a 'dm' topic, and its group id
  // can't equal null. Even the thread's own model is then left out.
  expect(store.topics.runModelOverride({ botId: bot.id, conversationId: thread })).toBeUndefined()
})

test('folders: a changed selection raises the revision and is what the next topic starts with', () => {
  const folder = (association = 'user'): string => insertRow(store, 'working_folders', { bot_id: bot.id, path: '/x', association })
  const [a, b, c, session] = [folder(), folder(), folder(), folder('session')]
  const topic = store.topics.create({ botId: bot.id })
  const selection = { primary: a, readonly: [b], writable: [c] }
  const set = (next: typeof selection, acpSession = false): boolean => store.topicFolders.set(bot.id, topic.id, next, { acpSession })

  expect(set(selection)).toBe(true)
  // The same selection again is no change, which is why the revision below is 1 and not 2.
  expect(set(selection)).toBe(false)
  expect(store.topics.get(topic.id)).toMatchObject({ workplaceFolderId: a, workplaceRevision: 1 })
  expect(store.topicFolders.selection(topic.id)).toEqual(selection)
  // Created without `workplace`, so it takes over the Bot's previous selection, writable folders
  // included.
  expect(store.topicFolders.selection(store.topics.create({ botId: bot.id }).id)).toEqual(selection)

  expect(() => set({ ...selection, primary: b })).toThrow('Duplicate folder in selection')
  expect(() => set({ ...selection, primary: bot.id })).toThrow('Unknown working folder')
  store.topicFolders.set(bot.id, topic.id, { primary: session, readonly: [] })
  // A selection with a 'session' folder as primary isn't handed on; the next topic starts with the
  // one before it.
  expect(store.topicFolders.initial(bot.id)).toEqual(selection)
  // Going back from the session folder is a change, repeating it is not, also with `acpSession`.
  expect([set(selection, true), set(selection, true)]).toEqual([true, false])
})

test('a Bot whose working folder is gone starts its next topic at home', () => {
  const [gone, kept] = ['/gone', '/kept'].map((path) => insertRow(store, 'working_folders', { bot_id: bot.id, path }))
  if (!gone || !kept) throw new Error('no folders')
  const topic = store.topics.create({ botId: bot.id, workplace: { primary: gone, readonly: [kept] } })
  store.database.run('INSERT INTO bot_workplace VALUES (?, ?)', bot.id, gone)
  store.database.run('DELETE FROM working_folders WHERE id = ?', gone)
  // Only the missing primary folder falls back to 'home'; the read-only one still exists and is
  // carried over.
  expect(store.topicFolders.initial(bot.id)).toEqual({ primary: 'home', readonly: [kept] })
  expect(store.topics.create({ botId: bot.id }).workplaceFolderId).toBe('home')

  // `list` has read its rows into an array already, so removing topics in the loop skips none.
  for (const { id } of store.topics.list(bot.id)) store.topics.remove(id)
  // With no topic left there is nothing to take read-only folders from.
  expect(store.topicFolders.initial(bot.id, topic.id)).toEqual({ primary: 'home', readonly: [] })
})
