/*
 * Checks that plain SQL writes to messages keep the full-text index in step, without any call to
 * the search code. Rows are inserted, updated and deleted directly, and `found` then asks
 * chat_search_fts what it holds. The later tests replace the redactor or put the index into the
 * middle of a rebuild, since writes have to work in those states too.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore, insertRow } from '../testStore.ts'
import { configureChatSearchRedactor } from './redactor.ts'

const at = '2026-01-01T00:00:00.000Z'
let store: Store
let topic: string
beforeEach((test) => {
  store = createTestStore(test)
  topic = insertRow(store, 'conversations', { kind: 'group', created_at: at, updated_at: at })
})

const add = (content: string, status = 'done'): string =>
  insertRow(store, 'messages', { conversation_id: topic, role: 'user', content, status, created_at: at, updated_at: at })
/**
 * Counts the index rows whose body has the text as a phrase. It is put between double quotes, so
 * it must not contain one itself.
 */
const found = (text: string): number =>
  store.database.all('SELECT rowid FROM chat_search_fts WHERE chat_search_fts MATCH ?', `body : "${text}"`).length
/**
 * The id is fixed, so a second call replaces the phase instead of adding a row.
 */
const setPhase = (phase: string): void => {
  store.database.execute(`INSERT OR REPLACE INTO chat_search_rebuild (id, phase) VALUES (1, '${phase}')`)
}

test('the index follows messages as they are written, changed and deleted', () => {
  const id = add('你好世界 hello')
  // Parts of words match, in upper or lower case: "LLO" is found in "hello".
  expect([found('好世界'), found('LLO')]).toEqual([1, 1])
  store.database.run("UPDATE messages SET content = 'goodbye' WHERE id = ?", id)
  expect([found('llo'), found('bye')]).toEqual([0, 1])
  store.database.run('DELETE FROM messages WHERE id = ?', id)
  expect(found('bye')).toBe(0)
})

test('a reply is found once it has ended', () => {
  const id = add('first part', 'streaming')
  store.database.run("UPDATE messages SET content = 'first part and second' WHERE id = ?", id)
  expect(found('first')).toBe(0)
  // Only the status changes here, yet the content written while streaming has to get into the
  // index. Being aborted counts as an end like any other.
  store.database.run("UPDATE messages SET status = 'aborted' WHERE id = ?", id)
  expect(found('second')).toBe(1)
})

test('only the redacted text is indexed, and nothing while it is undecided', () => {
  // Takes the place of the function that the test store's connection had. "my secret word" is
  // indexed as "my *** word", and "later" stays undecided.
  configureChatSearchRedactor(store.database, (text) => (text === 'later' ? null : text.replace('secret', '***')))
  add('my secret word')
  add('later')
  expect([found('secret'), found('word'), found('later')]).toEqual([0, 1, 0])
  // The undecided text keeps a document without a body, so it can still be told apart from one
  // that was redacted to nothing.
  expect(store.database.all('SELECT 1 FROM chat_search_documents WHERE body IS NULL')).toHaveLength(1)
})

test('messages are stored, changed and deleted while a rebuild has emptied the index half-way', () => {
  const old = add('old message')
  const kept = add('kept message')
  setPhase('clearing')
  // Takes away only part of the index's own data, as a rebuild does that was stopped between two
  // steps. The writes below then meet an index that no longer knows the old messages.
  store.database.withWritableShadowTables(() => store.database.execute('DELETE FROM chat_search_fts_data WHERE id > 10'))
  const added = add('new message')
  store.database.run("UPDATE messages SET content = 'changed' WHERE id = ?", kept)
  store.database.run('DELETE FROM messages WHERE id = ?', old)
  // The documents are right although the index is not: the deleted message is gone, and the
  // changed one keeps its place before the new one.
  expect(store.database.all('SELECT message_id AS id, body FROM chat_search_documents ORDER BY rowid')).toEqual([
    { id: kept, body: 'changed' },
    { id: added, body: 'new message' },
  ])
})
