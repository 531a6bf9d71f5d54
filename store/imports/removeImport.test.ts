/*
 * Tests the removal of an import both as single steps called directly on `ImportReclamation` and
 * as a whole, through `removeImport` with a real worker thread on the same database file. Each
 * test gets a new store with one Bot and one import job that is being undone. The helpers insert
 * imported rows directly, while what the person writes goes through the store's own methods and so
 * stands for what must stay.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { beforeEach, expect, onTestFinished, test } from 'vitest'

import { Database } from '../base/database.ts'
import { ChatSearchIndex } from '../search/chatSearchIndex.ts'
import { SearchRepo } from '../search/searchRepo.ts'
import { databaseFile } from '../base/databaseFile.ts'
import { type Store } from '../store.ts'
import { createBot, createTestStore, insertRow, type Row } from '../testStore.ts'
import { openCleanupThread } from './cleanupThread.ts'
import { ImportReclamation } from './importReclamation.ts'
import { removeImport } from './removeImport.ts'

const at = '2026-01-01T00:00:00.000Z'
/**
 * The controller isn't kept, so this signal can't be aborted.
 */
const { signal } = new AbortController()

let store: Store
let botId: string
let importId: string
beforeEach((test) => {
  store = createTestStore(test)
  botId = createBot(store).id
  // Without a `cleanup_phase` the `import` steps would fail.
  importId = insertRow(store, 'import_jobs', { state: 'completed', cleanup_phase: 'undoing' })
})

/**
 * `row` is spread last, so a test can override the defaults.
 */
const addTopic = (row: Row = {}): string =>
  insertRow(store, 'conversations', { kind: 'dm', bot_id: botId, import_id: importId, created_at: at, updated_at: at, ...row })
const addMessage = (topicId: string, content = 'imported text'): string =>
  insertRow(store, 'messages', { conversation_id: topicId, role: 'user', content, status: 'done', import_id: importId, created_at: at, updated_at: at })
const job = () =>
  store.database.get<Row>('SELECT removed_messages AS messages, removed_topics AS topics FROM import_jobs WHERE id = ?', importId)

test('an import is removed in short steps; a topic that the person continued stays with what they wrote', () => {
  const continued = addTopic()
  const others = [addTopic(), addTopic()]
  store.database.transaction(() => {
    // The remainder deals the messages out in turn: 0, 3, 6 and so on go to the continued topic,
    // which makes 100 for each of the three.
    for (let number = 0; number < 300; number++) addMessage([continued, ...others][number % 3] ?? '')
  })
  // This message isn't part of the import, and it alone keeps its topic from being deleted.
  const reply = store.messages.create({ conversationId: continued, role: 'user', content: 'and today?', status: 'done' })

  const reclamation = new ImportReclamation(store.database)
  let steps = 0
  for (let finished = false; !finished; steps++) {
    const result = reclamation.run({ kind: 'import', id: importId })
    expect(result.kind).toBe('import')
    finished = result.kind === 'import' && result.finish
  }
  // Just a lower bound, as the size of a batch is set elsewhere. If all messages went in one
  // batch, three steps would do, apart from preparing the index: messages, topics and the empty
  // one that reports the end.
  expect(steps).toBeGreaterThanOrEqual(5)
  // The continued topic loses its 100 imported messages but isn't counted as removed.
  expect(job()).toEqual({ messages: 300, topics: 2 })
  expect(store.topics.list(botId).map(({ id }) => id)).toEqual([continued])
  expect(store.messages.list(continued).map(({ id }) => id)).toEqual([reply.id])
})

test('a step fails without a clean-up to do, and changes nothing while another connection writes', () => {
  addMessage(addTopic())
  // The short timeout makes this connection give up on the lock almost at once.
  const other = new Database(databaseFile(store.dataFolder), { timeout: 1 })
  const reclamation = new ImportReclamation(other)
  // The step runs inside the open transaction of the store's connection, so the lock is surely
  // held when the other one tries to write.
  store.database.transaction(() => expect(reclamation.run({ kind: 'import', id: importId })).toEqual({ kind: 'busy' }))
  store.database.run('UPDATE import_jobs SET cleanup_phase = NULL')
  // The lock is free again, so what fails now is the missing phase.
  expect(reclamation.run({ kind: 'import', id: importId })).toEqual({ kind: 'failed' })
  other.close()
  expect(job()).toEqual({ messages: 0, topics: 0 })
})

test('a large import goes with its files while a chat goes on, and search finds what stays', async () => {
  const topicId = addTopic({ vesk_session_file: 'topic.jsonl' })
  store.database.transaction(() => {
    for (let number = 0; number < 600; number++) addMessage(topicId)
  })
  const path = `bots/${botId}/attachments/a.txt`
  const attachment = { kind: 'file', name: 'a', mime_type: 'text/plain', size: 1, created_at: at, path, text_path: `${path}.text` }
  insertRow(store, 'attachments', { ...attachment, message_id: addMessage(topicId) })
  const run = { bot_id: botId, conversation_id: topicId, kind: 'chat', status: 'done', created_at: at }
  // The first run names the same file as the topic, to show that it is handed out once.
  for (const file of ['topic.jsonl', 'run.jsonl']) insertRow(store, 'runs', { ...run, session_file: file })
  const chat = store.topics.create({ botId })
  store.messages.create({ conversationId: chat.id, role: 'user', content: 'old text', status: 'done' })

  const removed: string[] = []
  let written = 0
  // Writes on the main thread while the worker deletes, so the two connections compete for the
  // lock.
  const chatting = setInterval(() => {
    store.messages.create({ conversationId: chat.id, role: 'user', content: `new text ${written++}`, status: 'done' })
  }, 1)
  // Stops the writes also when an expectation or the removal fails before the line that clears the
  // timer.
  onTestFinished(() => clearInterval(chatting))
  const thread = openCleanupThread(databaseFile(store.dataFolder))
  await removeImport(store, thread, importId, {
    removeSessions: async (files) => void removed.push(...files.map(({ file }) => file)),
  }, signal)
  clearInterval(chatting)
  await thread[Symbol.asyncDispose]()

  // Sorted, because the query promises no order of files.
  expect(removed.sort()).toEqual(['run.jsonl', 'topic.jsonl'])
  // The 600 messages and the one that carries the attachment.
  expect(job()).toEqual({ messages: 601, topics: 1 })
  // Shows that the timer got its turn while the removal was awaited.
  expect(written).toBeGreaterThan(0)
  // The one old message and the new ones are found, up to the limit: 30 written give 31, and 250
  // give 200. Imported messages contain the same word, so leftovers would raise a count below the
  // limit.
  expect(new SearchRepo(store).query({ query: 'text', limit: 200 }).messages).toHaveLength(Math.min(200, written + 1))
})

test('a removal that gets stuck leaves search with its index', async () => {
  const chat = store.topics.create({ botId })
  store.messages.create({ conversationId: chat.id, role: 'user', content: 'some text', status: 'done' })
  const searchIndex = new ChatSearchIndex(store.database)
  // Leaves a rebuild pending that the removal has to complete even though it fails.
  store.database.transaction(() => searchIndex.startRebuild())
  // Makes the first `import` step fail, after the walk over the sessions has passed.
  store.database.run('UPDATE import_jobs SET cleanup_phase = NULL')
  await using thread = openCleanupThread(databaseFile(store.dataFolder))
  await expect(removeImport(store, thread, importId, { removeSessions: async () => {} }, signal)).rejects.toThrow('import_cleanup_failed')
  // The rebuild ran to its end in the `finally` block, before the error reached the caller.
  expect(searchIndex.pending()).toBe(false)
})

test('an import leaves to the person\'s own message the files that it shows', () => {
  const topicId = addTopic()
  const [shown, other] = [crypto.randomUUID(), crypto.randomUUID()]
  const attachment = { kind: 'file', name: 'a', mime_type: 'text/plain', size: 1, created_at: at, owner_bot_id: botId }
  for (const id of [shown, other]) {
    const path = `bots/${botId}/attachments/${id}.txt`
    mkdirSync(join(store.dataFolder, path, '..'), { recursive: true })
    writeFileSync(join(store.dataFolder, path), '')
    insertRow(store, 'attachments', { ...attachment, id, path, message_id: addMessage(topicId) })
  }
  const retry = store.messages.create({ conversationId: topicId, role: 'user', content: 'again', status: 'done' })
  // Links one of the two imported files to the person's message; the other has no message left
  // once the import is gone.
  store.database.run('INSERT INTO message_attachment_links VALUES (?, ?)', retry.id, shown)

  const reclamation = new ImportReclamation(store.database)
  for (let result; result?.kind !== 'import' || !result.finish; ) result = reclamation.run({ kind: 'import', id: importId })
  // Deleting rows leaves the files on disk; this works off the queue of removed files until
  // nothing is left.
  while (store.removedFiles.deleteNext());
  expect(store.messages.get(retry.id)?.attachments?.map(({ id }) => id)).toEqual([shown])
  // The folder is read as well, since the rows alone wouldn't show that the other file is gone
  // from disk.
  expect(readdirSync(join(store.dataFolder, 'bots', botId, 'attachments'))).toEqual([`${shown}.txt`])
})

test('a thread that cannot start tells those who wait', async () => {
  // Opening the thread doesn't throw here; the failure shows at the call, which must reject
  // instead of waiting forever.
  const thread = openCleanupThread(databaseFile('missing'))
  await expect(thread.call('run', { kind: 'search' })).rejects.toThrow()
})
