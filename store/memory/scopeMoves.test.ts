/*
 * Tests the link between a memory of the person and its copy with a Bot, and the questions asked
 * of that link later. `linkScopeMove` comes first; then rows are changed by plain SQL and the same
 * question is asked again. The ids differ: `isScopeMove` and `scopeMoveHasLiveCopy` are asked with
 * the id of the removal, `scopeMoveCanUndo` and `scopeMoveDestinationUnchanged` with that of the
 * proposal that made the copy.
 */
import { randomUUID } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { Memory } from '#contract/memory/memory.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore, insertRow } from '../testStore.ts'
import { isScopeMove, linkScopeMove, scopeMoveCanUndo, scopeMoveDestinationUnchanged, scopeMoveHasLiveCopy } from './scopeMoves.ts'

let store: Store
let botId: string
beforeEach((test) => {
  store = createTestStore(test)
  botId = createBot(store).id
})

/** The record as a caller has it, without the fields that the row holds as NULL. */
function remember(owner: 'user' | 'bot', text: string): Memory {
  const at = new Date().toISOString()
  const owned = { scope: owner, owner_id: owner === 'user' ? 'user' : botId, bot_id: botId }
  const id = insertRow(store, 'scoped_memories', { ...owned, text, created_at: at, updated_at: at })
  return { id, botId, text, category: null, sourceMessageId: null, createdAt: at, updatedAt: at }
}
/**
 * The proposal is accepted from the start and resolved to the given memory, unless another is
 * passed, so its copy counts as standing.
 */
function propose(memory: Memory, resolved = memory): string {
  const fields = { bot_id: botId, scope: 'bot', owner_id: botId, text: memory.text, created_at: memory.createdAt }
  return insertRow(store, 'scoped_memory_proposals', { ...fields, status: 'accepted', memory_id: memory.id, resolved_memory_id: resolved.id })
}
/**
 * Statements without an id change every row that fits, which is enough where a test has one memory
 * per scope.
 */
const change = (sql: string, ...ids: string[]): void => void store.database.run(sql, ...ids)

test('what is no move has nothing that could have changed', () => {
  const id = randomUUID()
  const { database } = store
  // An unknown id is no move, but the other three answer true, so a caller can ask them of any
  // proposal without checking first.
  const answers = [isScopeMove, scopeMoveHasLiveCopy, scopeMoveCanUndo, scopeMoveDestinationUnchanged].map((ask) => ask(database, id))
  expect(answers).toEqual([false, true, true, true])
})

test.each([
  ['only white space of the copy changed', "UPDATE scoped_memories SET text = ' likes   tea ' WHERE scope = 'bot'", true],
  ['the copy changed', "UPDATE scoped_memories SET why = 'told me' WHERE scope = 'bot'", false],
  ['the source has another category', "UPDATE scoped_memories SET category = 'work' WHERE scope = 'user'", false],
  ['the source was archived', "UPDATE scoped_memories SET archived_at = '2026' WHERE scope = 'user'", false],
  ['the Bot was archived', "UPDATE bots SET archived_at = '2026'", false],
  ['the copy is not accepted yet', "UPDATE scoped_memory_proposals SET status = 'pending'", false],
])('a copy stands: %s', (_what, sql, stands) => {
  const source = remember('user', 'likes tea')
  const removalId = randomUUID()
  // The copy is linked with an empty `why` while its row holds NULL; the check below shows that
  // the two count as the same. The removal id needs no proposal row here.
  linkScopeMove(store.database, removalId, source, { text: 'likes tea', why: '' }, { proposalId: propose(remember('bot', 'likes tea')) })
  // Asked before the change as well, so that a false afterwards can only come from that change.
  expect([isScopeMove(store.database, removalId), scopeMoveHasLiveCopy(store.database, removalId)]).toEqual([true, true])
  change(sql)
  expect(scopeMoveHasLiveCopy(store.database, removalId)).toBe(stands)
})

test('a copy may lie in a memory that the Bot had already', () => {
  const removalId = randomUUID()
  // The target is named by its memory, with no proposal involved, and the copy still counts as
  // live.
  linkScopeMove(store.database, removalId, remember('user', 'tea'), { text: 'tea' }, { memoryId: remember('bot', 'tea').id })
  expect(scopeMoveHasLiveCopy(store.database, removalId)).toBe(true)
})

test('a move can be taken back while every source says the same, whatever else of it changed', () => {
  const [tea, milk] = [remember('user', 'tea'), remember('user', 'milk')]
  const proposalId = propose(remember('bot', 'tea and milk'))
  // Both sources lead to one proposal but have a removal id each, so the answer for that proposal
  // depends on two links.
  for (const source of [tea, milk]) linkScopeMove(store.database, randomUUID(), source, { text: 'tea and milk' }, { proposalId })
  // Category and time may differ, and so may the blank at the end of 'tea '. The same change of
  // category would end a live copy, so this question is the more lenient one.
  change("UPDATE scoped_memories SET category = 'work', updated_at = '2026-01-01T00:00:00.000Z', text = 'tea ' WHERE id = ?", tea.id)
  expect(scopeMoveCanUndo(store.database, proposalId)).toBe(true)
  // One archived source is enough to refuse, though the other still says the same.
  change("UPDATE scoped_memories SET archived_at = '2026' WHERE id = ?", milk.id)
  expect(scopeMoveCanUndo(store.database, proposalId)).toBe(false)
})

test('the memory that takes the copy in is compared with what it was', () => {
  const before = remember('bot', 'drinks')
  const proposalId = propose(before)
  // `before` is the memory as it was ahead of the copy. The row still says 'drinks' and not
  // 'drinks tea', so it counts as unchanged.
  linkScopeMove(store.database, randomUUID(), remember('user', 'tea'), { text: 'drinks tea' }, { proposalId, before })
  expect(scopeMoveDestinationUnchanged(store.database, proposalId)).toBe(true)
  // The text stays as it was: a note that differs is already a change.
  change("UPDATE scoped_memories SET how = 'hot' WHERE id = ?", before.id)
  expect(scopeMoveDestinationUnchanged(store.database, proposalId)).toBe(false)
})
