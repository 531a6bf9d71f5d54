/*
 * Exercises the Bot repository, and the clean-up queue beside it, through a complete store that is
 * made anew for each test. The tests follow a Bot through its life: creation and reading back,
 * unique names, changes, archiving and the final purge. Some write straight into the tables, to
 * set up rows that the repository itself wouldn't make, such as values of a newer version.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createTestStore, insertRow } from '../testStore.ts'
import { botNameKey } from './botName.ts'

const day = 86_400_000
let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

test('a Bot reads back as it was made, without the fields it does not have', () => {
  const plain = createBot(store)
  expect(store.bots.get(plain.id)).toEqual(plain)
  expect(plain).toMatchObject({ category: 'chat', thinkingPreference: 'low', memoryMode: 'auto', memoryExtraction: true })
  // `toEqual` passes over keys whose value is undefined, so only a look at the keys shows that the
  // field is really left out.
  expect(Object.keys(store.bots.get(plain.id) ?? {})).not.toContain('autoReview')

  const full = createBot(store, 'Full', {
    thinkingPreference: null,
    role: { id: 'code-reviewer', version: 3 },
    quickPrompts: ['Hello'],
    norms: 'Be kind',
    autoReview: true,
    kind: 'agent',
    defaultVideoModel: { provider: 'p', id: 'm' },
  })
  expect(store.bots.get(full.id)).toEqual(full)
  expect(full).toMatchObject({ thinkingPreference: null, role: { version: 3 }, autoReview: true, kind: 'agent' })
})

test('names are unique among active Bots, whatever their case or width', () => {
  // The third name is in full-width letters, which NFKC turns into plain ones.
  expect(['Ann', ' ANN ', 'Ａｎｎ'].map(botNameKey)).toEqual(['ann', 'ann', 'ann'])
  const ann = createBot(store, 'Ann')
  // Spreading `ann` also passes her id and times, but `create` sets its own after them, so a new
  // Bot results.
  expect(() => store.bots.create({ ...ann, name: 'ann' }, { exactName: true })).toThrow('bot_name_taken')
  expect(store.bots.create({ ...ann, name: 'ann ' }).name).toBe('ann 2')
  // A Bot's own name doesn't count as taken, or a change of case alone would be refused.
  expect(store.bots.update(ann.id, { name: 'ANN' })?.name).toBe('ANN')
  expect(() => store.bots.update(ann.id, { name: ' ' })).toThrow()
  expect(() => createBot(store, ' ')).toThrow()

  store.bots.archive(ann.id)
  // `ann` was read before the archiving, and an archived Bot holds no name, so even the exact name
  // is free again.
  const successor = store.bots.create({ ...ann, archivedAt: null, name: 'Ann' }, { exactName: true })
  expect(successor.name).toBe('Ann')
  // Coming back, "ANN" clashes with the successor "Ann" and "ANN 2" with the earlier "ann 2", so
  // the first free number is 3. A Bot that returns gets a number instead of an error.
  expect(store.bots.update(ann.id, { archivedAt: null })?.name).toBe('ANN 3')
})

test('the main Bot exists once and can be neither archived nor deleted', () => {
  const main = store.bots.ensureMainBot('persona')
  // The second call finds the Bot of the first and ignores its own prompt argument.
  expect(store.bots.ensureMainBot()).toEqual(main)
  expect(main).toMatchObject({ name: 'Vesk', isMain: true, thinkingPreference: null })
  expect(() => store.bots.archive(main.id)).toThrow('Cannot archive main Bot')
  expect(() => store.bots.update(main.id, { isMain: false })).toThrow('Cannot archive main Bot')
  expect(() => store.bots.remove(main.id)).toThrow('Cannot delete main Bot')
})

test('a change keeps what it does not name and refuses another category', () => {
  const image = { category: 'image', imageMode: 'text-to-image', modelProvider: 'p', modelId: 'm' } as const
  // An image Bot needs an image mode, a provider and a model.
  expect(() => createBot(store, 'Painter', { category: 'image' })).toThrow('Invalid Bot category')
  const painter = createBot(store, 'Painter', image)
  // The change names no category; were the schema's default filled in, the Bot would turn into a
  // chat Bot and be refused.
  expect(store.bots.update(painter.id, { description: 'paints' })).toMatchObject({ ...image, description: 'paints' })
  expect(() => store.bots.update(painter.id, { category: 'chat' })).toThrow('immutable')
  expect(store.bots.duplicate(painter.id, 'pink')).toMatchObject({ ...image, name: 'Painter 2', avatarColor: 'pink' })
  expect(() => store.bots.duplicate(painter.id, 'blue')).toThrow('different color')
})

test('what a newer version has decided about a Bot is asked here, and stays for that version', () => {
  const { id } = createBot(store, 'Ann', { permissionOverrides: { web: 'always' }, thinkingLevel: 'high' })
  const newer = JSON.stringify({ web: 'always', run_command: 'twice', telepathy: 'ask' })
  // The statement has no WHERE because this Bot is the only one. The text '[' is damaged JSON,
  // while the other values are well-formed but unknown to the schemas.
  store.database.run("UPDATE bots SET permission_overrides = ?, thinking_level = 'deep', category = 'video', quick_prompts = '['", newer)
  expect(store.bots.get(id)).toMatchObject({ thinkingLevel: 'off', category: 'chat', permissionOverrides: { web: 'always', run_command: 'ask' } })
  // Both the old and the new record hold the fallbacks, so these columns don't count as changed
  // and the newer values survive.
  store.bots.update(id, { description: 'new' })
  const row = store.database.get('SELECT permission_overrides AS overrides, thinking_level AS level, category, description FROM bots')
  expect(row).toEqual({ overrides: newer, level: 'deep', category: 'video', description: 'new' })
})

test('an archived Bot is purged after 30 days with its topics, and its files are named', () => {
  const bot = createBot(store)
  const topic = store.topics.create({ botId: bot.id, veskSessionFile: 'session.jsonl' })
  const at = new Date().toISOString()
  const message = { conversation_id: topic.id, role: 'user', content: 'secret', status: 'done', created_at: at, updated_at: at }
  const messageId = insertRow(store, 'messages', message)
  const path = `bots/${bot.id}/attachments/a.txt`
  insertRow(store, 'attachments', { message_id: messageId, kind: 'file', name: 'a.txt', mime_type: 'text/plain', size: 1, path, created_at: at })
  const run = { bot_id: bot.id, conversation_id: topic.id, kind: 'chat', status: 'done', created_at: at }
  const runId = insertRow(store, 'runs', run)
  // A text of 10,000 characters, whose result is expected to lie in a file that the purge must
  // also get rid of.
  const { summary, result } = store.runEvents.toolResultPayload('long '.repeat(2_000))
  store.runEvents.append({ runId, conversationId: topic.id, kind: 'tool.result', payload: { summary, result } })
  const archivedAt = Date.parse(store.bots.archive(bot.id)?.archivedAt ?? '')

  insertRow(store, 'scoped_memories', { scope: 'bot', owner_id: bot.id, bot_id: bot.id, text: 'likes tea', created_at: at, updated_at: at })
  // The days are counted from the stored archiving time: 29 are too few, and exactly 30 are
  // enough.
  expect(() => store.bots.purgeArchived(bot.id, new Date(archivedAt + 29 * day))).toThrow('retention')
  const files = store.bots.purgeArchived(bot.id, new Date(archivedAt + 30 * day))
  // The loop works off the waiting deletions until none is left; only then can the file be
  // expected to be gone.
  while (store.removedFiles.deleteNext());
  expect(existsSync(join(store.dataFolder, result?.path ?? ''))).toBe(false)
  const named = { sessionFiles: ['session.jsonl'], attachmentPaths: [path], attachments: [{ botId: bot.id }] }
  expect(files).toMatchObject(named)
  for (const table of ['bots', 'conversations', 'messages', 'attachments', 'runs', 'run_events', 'sidebar_entries', 'chat_search_documents', 'scoped_memories']) {
    // The table's name is passed as the message, to tell which one still holds rows.
    expect(store.database.all(`SELECT 1 FROM ${table}`), table).toEqual([])
  }
})

test('a Bot is not purged while an approval waits or a group knows it', () => {
  const bot = createBot(store)
  const topic = store.topics.create({ botId: bot.id })
  const at = new Date().toISOString()
  const message = { conversation_id: topic.id, role: 'user', content: '', status: 'done', created_at: at, updated_at: at }
  insertRow(store, 'approvals', { bot_id: bot.id, message_id: insertRow(store, 'messages', message), created_at: at, expires_at: at })
  store.bots.archive(bot.id)
  // The confirmation lifts the waiting time of 30 days, so that the other obstacles are reached at
  // once.
  const purge = () => store.bots.purgeArchived(bot.id, new Date(), { userConfirmed: true })
  expect(purge).toThrow('Cancel pending approvals before deletion')
  createGroup(store, [bot])
  // The group is checked before the topics are deleted, so its message now hides the one about
  // approvals.
  expect(purge).toThrow('still belongs to group')
  expect(store.topics.get(topic.id)).toBeDefined()
})

test('walks over the active and the archived Bots go by their ids', () => {
  const ids = Array.from({ length: 103 }, () => createBot(store).id).toSorted()
  // Taking two out of 103 leaves 101 active Bots, one more than a single step of the walk returns.
  const archived = ids.splice(0, 2)
  const times = archived.map((id) => store.bots.archive(id)?.archivedAt ?? '')
  const first = store.bots.activeIds()
  expect([first, store.bots.activeIds(first.at(-1))]).toEqual([ids.slice(0, 100), ids.slice(100)])
  const found = (time: string, before?: string) => store.bots.archivedBefore(time, { before }).map(({ id }) => id)
  // The second Bot was archived no earlier than the first, and the limit is inclusive, so its time
  // covers both.
  expect(found(times[1] ?? '')).toEqual(archived)
  // Times are compared as text, and "2026" sorts before every full time of that year, so nothing
  // is found.
  expect([found(times[1] ?? '', archived[0]), found('2026')]).toEqual([[archived[1]], []])
})

test('clean-up jobs are walked in the order of their Bots', () => {
  const ids = [createBot(store), createBot(store), createBot(store)].map(({ id }) => id).sort()
  for (const id of ids) store.botCleanup.enqueue(id, { sessionFiles: [id], attachmentPaths: [] })
  expect(store.botCleanup.page(undefined, 2).map((job) => job.botId)).toEqual(ids.slice(0, 2))
  // The id given is the last one of the page before, and its own job isn't repeated.
  expect(store.botCleanup.page(ids[1]).map((job) => job.manifest.sessionFiles)).toEqual([[ids[2]]])
  store.botCleanup.complete(ids[2] ?? '')
  expect(store.botCleanup.page(ids[1])).toEqual([])
  expect(() => store.botCleanup.page(undefined, 201)).toThrow('Invalid cleanup page')
})
