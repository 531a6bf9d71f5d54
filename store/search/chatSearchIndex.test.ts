/*
 * Drives the full-text index through its stepwise work on a fresh store and counts matches in the
 * FTS table after each stage. The tests cover the backfill of older messages, texts without a
 * redacted body, and the removal of imports with and without a rebuild. Messages go in as plain
 * rows, so the schema's triggers and the steps under test have to agree on the outcome.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore, insertRow } from '../testStore.ts'
import { ChatSearchIndex } from './chatSearchIndex.ts'
import { configureChatSearchRedactor } from './redactor.ts'

const at = '2026-01-01T00:00:00.000Z'
const { signal } = new AbortController()
let store: Store
let index: ChatSearchIndex
let topic: string
beforeEach((test) => {
  store = createTestStore(test)
  index = new ChatSearchIndex(store.database)
  topic = insertRow(store, 'conversations', { kind: 'group', created_at: at, updated_at: at })
})

const add = (content: string, importId: string | null = null): string =>
  insertRow(store, 'messages', { conversation_id: topic, role: 'user', content, status: 'done', import_id: importId, created_at: at, updated_at: at })

const addMany = (count: number, content: string, importId?: string): void =>
  store.database.transaction(() => {
    for (let number = 0; number < count; number++) add(content, importId)
  })

const addImport = (cleanupPhase: string | null = 'undoing'): string =>
  insertRow(store, 'import_jobs', { state: 'completed', cleanup_phase: cleanupPhase })

const found = (text: string): number =>
  store.database.all('SELECT rowid FROM chat_search_fts WHERE chat_search_fts MATCH ?', `body : "${text}"`).length

/**
 * True while work is left, so an empty loop over it runs until a pass is done, even if undecided
 * texts remain.
 */
const step = (): boolean => !index.backfillBatch(signal).done

test('messages older than the index are added in steps', () => {
  addMany(300, 'older text')
  const [last] = store.database.all<{ id: string }>('SELECT max(id) AS id FROM messages')
  store.database.run('DELETE FROM chat_search_documents')
  // The range runs from before the first id to the last one, as if all 300 messages were older
  // than the index.
  store.database.run("INSERT INTO chat_search_backfill VALUES (1, '', ?)", last?.id ?? '')
  expect([found('older'), index.pending()]).toEqual([0, true])
  expect(() => index.backfillBatch(AbortSignal.abort(new Error('stopped')))).toThrow('stopped')
  while (step());
  expect([found('older'), index.pending()]).toEqual([300, false])
})

test('texts that stay undecided hold up neither the others nor the caller', () => {
  configureChatSearchRedactor(store.database)
  addMany(200, 'undecided')
  addMany(200, 'later decided')
  configureChatSearchRedactor(store.database, (text) => (text === 'undecided' ? null : text))
  while (step());
  // Both texts contain "decided", so 200 matches mean that the undecided ones are still missing,
  // and 400 below that none are.
  expect([found('decided'), index.pending()]).toEqual([200, true])
  configureChatSearchRedactor(store.database, (text) => text)
  while (step());
  expect([found('decided'), index.pending()]).toEqual([400, false])
})

test('an import that is small, or less than what stays, is removed without a rebuild', () => {
  // 511 is one below the bulk minimum. In the second round there are 511 + 200 + 600 = 1311
  // messages, and 600 is less than half of them.
  for (const count of [511, 600]) {
    const id = addImport()
    addMany(count, 'imported', id)
    expect([index.prepareImportCleanup(id), index.rebuilding()], String(count)).toEqual([true, false])
    addMany(200, 'kept')
  }
})

test('a rebuild leaves out what is being removed and takes in what is written meanwhile', () => {
  const removed = addImport()
  // 512 messages reach the minimum and are more than half of the table, so this import calls for a
  // rebuild.
  addMany(512, 'imported text', removed)
  const kept = add('kept text')
  const gone = add('gone text')

  const work = (operation: () => boolean): boolean => store.database.transaction(operation)
  const isSound = (): boolean => store.database.get<{ integrity_check: string }>('PRAGMA integrity_check')?.integrity_check === 'ok'
  let steps = 0
  // Each false answer stands for one committed step, after which the database must be intact even
  // though the old index is only partly deleted.
  while (!work(() => index.prepareImportCleanup(removed))) {
    steps++
    expect(isSound()).toBe(true)
  }
  expect(steps).toBeGreaterThan(1)
  expect([found('text'), index.pending()]).toEqual([0, true])
  add('text of the time without an index')
  store.database.run('DELETE FROM messages WHERE id = ?', gone)

  // This step only fixes the range of documents to replay and notes the import as pruned; no text
  // is indexed yet.
  store.database.transaction(() => index.rebuildBatch())
  store.database.run("UPDATE messages SET content = 'changed text' WHERE id = ?", kept)
  // Its document lies beyond that range, so the replay won't reach it and the trigger has to index
  // it.
  add('text of the time of the replay')
  // A pruned import may go on being deleted during the replay, as the new index holds nothing of
  // it.
  expect(index.prepareImportCleanup(removed)).toBe(true)
  while (index.rebuilding()) store.database.transaction(() => index.rebuildBatch())
  // The three are the changed text and the two written meanwhile; the 512 imported messages still
  // exist but are left out.
  expect([found('text'), found('changed'), found('kept'), found('time'), found('gone'), index.pending()]).toEqual([3, 1, 0, 2, 0, false])

  store.database.run('DELETE FROM messages WHERE import_id = ?', removed)
  expect(found('text')).toBe(3)
  // FTS5 raises an error here if the index is inconsistent, so the statement needs no expect.
  store.database.execute("INSERT INTO chat_search_fts (chat_search_fts) VALUES ('integrity-check')")
})
