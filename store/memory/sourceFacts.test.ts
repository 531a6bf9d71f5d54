/*
 * Runs the recording and reading of facts against a test store, with rows written straight into
 * its tables. Before each test there is one Bot with a topic, a finished message of the person and
 * a finished extraction that covers it. `remember` adds a memory with its accepted proposal,
 * `record` turns proposals into facts and `unread` reads them back. The tables of cases then
 * change the stored rows with one SQL change and check that the fact is gone.
 */
import { randomUUID } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createTestStore, insertRow } from '../testStore.ts'

const user = { scope: 'user', ownerId: 'user' } as const
const now = Date.now()
/**
 * `now` is taken once, so all times in a test are measured from the same instant. `ago(1)` lies
 * well inside the seven days for which a fact counts.
 */
const ago = (days: number): string => new Date(now - days * 86_400_000).toISOString()

let store: Store
let botId: string
let extraction: string
let messageId: string
beforeEach((test) => {
  store = createTestStore(test)
  botId = createBot(store).id
  const conversationId = store.topics.create({ botId }).id
  messageId = store.messages.create({ conversationId, role: 'user', content: 'I like tea', status: 'done' }).id
  extraction = insertRow(store, 'memory_extractions', {
    bot_id: botId, conversation_id: conversationId, coverage_message_id: messageId, status: 'done', created_at: ago(1), finished_at: ago(1),
  })
})

/** A memory that the extraction made, and the proposal that it came from. */
function remember(text: string): { memoryId: string; proposalId: string } {
  // The proposal gets the same text as the memory, because a fact is read only while the two still
  // agree.
  const owner = { scope: 'user', owner_id: 'user', bot_id: botId, text, created_at: ago(1) }
  const memoryId = insertRow(store, 'scoped_memories', { ...owner, updated_at: ago(1) })
  const accepted = { resolved_memory_id: memoryId, message_id: messageId, status: 'accepted' }
  return { memoryId, proposalId: insertRow(store, 'scoped_memory_proposals', { ...owner, ...accepted }) }
}
const record = (...proposals: string[]): void => store.memoryDreams.recordFacts(extraction, proposals)
const unread = (...catalog: string[]) => store.memoryDreams.unreadFacts(user, catalog, now)

test('a fact is recorded once and read until a run has passed it, under a number that never returns', () => {
  const [tea, milk] = [remember('tea'), remember('milk')]
  record(tea.proposalId)
  // Tea is recorded a second time here, and the insert ignores it, so tea keeps its lower number.
  // The catalog names milk first, yet the facts come back as tea, then milk: the number decides,
  // not the catalog.
  record(milk.proposalId, tea.proposalId)
  const catalog = [milk.memoryId, tea.memoryId]
  const facts = unread(...catalog)
  expect(facts).toMatchObject([tea, milk].map(({ memoryId }) => ({ extractionId: extraction, memoryId })))
  expect([unread(tea.memoryId).length, unread(), store.memoryDreams.unreadFacts({ scope: 'bot', ownerId: botId }, catalog, now)]).toEqual([1, [], []])

  const run = store.memoryDreams.start('2026-01-01', ago(0), null)
  // The run has passed the first fact only, so reading goes on after tea's number and still gives
  // milk.
  store.memoryDreams.checkpoint(run, null, { merged: 0, retired: 0, proposed: 0, receipts: [] }, { ...user, through: facts[0]?.seq ?? 0 })
  expect(unread(...catalog)).toEqual(facts.slice(1))

  // Seen from nine days ahead, facts that were extracted a day ago are ten days old and go. Tea
  // can then be recorded anew, and it must get a number above milk's: a number used twice could
  // lie at or below an owner's watermark and never be read.
  store.memoryDreams.pruneFacts(now + 9 * 86_400_000)
  record(tea.proposalId)
  expect(unread(...catalog)[0]?.seq).toBeGreaterThan(facts[1]?.seq ?? 0)
})

test.each([
  ['a correction', "UPDATE memory_extractions SET reason = 'correction'"],
  ['an extraction in a group', "UPDATE memory_extractions SET group_id = 'g'"],
  ['a Bot that extracts nothing any more', 'UPDATE bots SET memory_extraction = 0'],
  ['an archived Bot', "UPDATE bots SET archived_at = '2026'"],
  ['an internal topic', "UPDATE conversations SET internal_task_id = 't'"],
  ['a topic whose import is being removed', "INSERT INTO import_jobs (id, state, cleanup_phase) VALUES ('i', 'completed', 'messages'); UPDATE conversations SET import_id = 'i'"],
  ['an imported message', "UPDATE messages SET import_id = 'i'"],
  ['what a Bot said', "UPDATE messages SET role = 'assistant'"],
  ['a rejected proposal', "UPDATE scoped_memory_proposals SET status = 'rejected'"],
  ['a removal', "UPDATE scoped_memory_proposals SET action = 'remove'"],
  ['a memory that went to another owner', `UPDATE scoped_memories SET scope = 'bot', owner_id = bot_id`],
])('%s gives no fact, neither before it is recorded nor after', (_what, change) => {
  const { memoryId, proposalId } = remember('tea')
  record(proposalId)
  expect(unread(memoryId)).toHaveLength(1)
  store.database.execute(change)
  expect(unread(memoryId)).toEqual([])
  // The old row has to go first. Otherwise it would still be in the table, and the last check
  // could not show that recording itself turns the proposal down.
  store.database.execute('DELETE FROM memory_dream_source_facts')
  record(proposalId)
  expect(store.database.all('SELECT * FROM memory_dream_source_facts')).toEqual([])
})

// Only the reading checks these conditions, so the fact's row stays and is passed over. The bare
// year '2026' is compared as text and sorts before any full ISO time of that year or later, which
// makes the memory count as expired.
test.each([
  ['changed', "UPDATE scoped_memories SET text = 'coffee'"],
  ['put elsewhere', "UPDATE scoped_memories SET category = 'work'"],
  ['archived', "UPDATE scoped_memories SET archived_at = '2026'"],
  ['over', "UPDATE scoped_memories SET expires_at = '2026'"],
])('a memory that is %s since is no fact any more', (_what, change) => {
  const { memoryId, proposalId } = remember('tea')
  record(proposalId)
  store.database.execute(change)
  expect(unread(memoryId)).toEqual([])
})

test('at most 24 facts are read at once', () => {
  const memories = Array.from({ length: 25 }, () => remember(randomUUID()))
  record(...memories.map(({ proposalId }) => proposalId))
  expect(unread(...memories.map(({ memoryId }) => memoryId))).toHaveLength(24)
})
