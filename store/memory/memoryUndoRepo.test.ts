/*
 * Tests the records that let a change of a memory be taken back, through the repository of a new
 * store. They cover the life of a single record, the limit per Bot and the removal by owner. Two
 * Bots are used so that a change to one Bot's records would show if it reached the other's.
 */
import { randomUUID } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { Memory } from '#contract/memory/memory.ts'

import type { Store } from '../store.ts'
import { createTestStore } from '../testStore.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const [botId, otherBot] = [randomUUID(), randomUUID()]
const at = new Date().toISOString()
/**
 * With no argument the memory has neither scope nor owner, so `clearOwner` can't match it.
 */
const memory = (owner: Pick<Memory, 'scope' | 'ownerId'> = {}): Memory =>
  ({ id: randomUUID(), botId, text: 'tea', category: null, sourceMessageId: null, createdAt: at, updatedAt: at, ...owner })

test('a change is kept once, as the memory was and became', () => {
  const [proposalId, before] = [randomUUID(), memory()]
  store.memoryUndos.set(botId, proposalId, before, null)
  expect(store.memoryUndos.get(botId, proposalId)).toMatchObject({ before, after: null })
  // The record is a plain INSERT under a key made of both ids, so the second one breaks the
  // uniqueness of the key instead of overwriting the first.
  expect(() => store.memoryUndos.set(botId, proposalId, null, before)).toThrow('UNIQUE')
  // 'x' is no valid id and throws while the key is built; a valid id without a record gives
  // undefined.
  expect(() => store.memoryUndos.get(botId, 'x')).toThrow()
  expect(store.memoryUndos.get(otherBot, proposalId)).toBeUndefined()
  store.memoryUndos.remove(botId, proposalId)
  expect(store.memoryUndos.get(botId, proposalId)).toBeUndefined()
})

test('a record from before memories had categories reads as one without', () => {
  const proposalId = randomUUID()
  const { category: _, ...before } = memory()
  // Written past `set`, which would fill in the missing category before storing it.
  store.database.run('INSERT INTO settings VALUES (?, ?)', store.memoryUndos.key(botId, proposalId), JSON.stringify({ before, after: null, createdAt: at }))
  expect(store.memoryUndos.list(botId)).toEqual([{ proposalId, before: { ...before, category: null }, after: null, createdAt: at }])
})

test('each Bot keeps its last 100 changes', () => {
  store.memoryUndos.set(otherBot, randomUUID(), null, memory())
  const ids = Array.from({ length: 101 }, () => randomUUID())
  // Many of these records can share a millisecond, so the row order has to break the tie. The
  // 101st pushes out the first, and the rest are listed from the last one back.
  store.database.transaction(() => ids.forEach((id) => store.memoryUndos.set(botId, id, null, memory())))
  expect(store.memoryUndos.list(botId).map(({ proposalId }) => proposalId)).toEqual(ids.slice(1).reverse())
  store.memoryUndos.clear(botId)
  expect([botId, otherBot].map((id) => store.memoryUndos.list(id).length)).toEqual([0, 1])
})

test('an owner is forgotten in the changes of every Bot', () => {
  const group = { scope: 'group', ownerId: randomUUID() } as const
  store.memoryUndos.set(botId, randomUUID(), memory(group), null)
  store.memoryUndos.set(otherBot, randomUUID(), memory(), memory(group))
  // Has the same owner id but another scope, so it has to survive: both must match on the same
  // side of the record.
  store.memoryUndos.set(otherBot, randomUUID(), memory(), memory({ scope: 'bot', ownerId: group.ownerId }))
  store.memoryUndos.clearOwner(group)
  expect([botId, otherBot].map((id) => store.memoryUndos.list(id).length)).toEqual([0, 1])
})
