/*
 * Checks how evidence is recorded once per source, paged by topic and traced from a tool call to
 * its run. Each test has a fresh store, while the scope and the root run are shared constants.
 */
import { beforeEach, expect, test } from 'vitest'

import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore } from '../testStore.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const id = (): string => crypto.randomUUID()
const scope = { botId: id(), conversationId: id() }
const rootRunId = id()
/**
 * The second becomes the creation time, which gives the paging test a fixed order.
 */
const base = (second = 0) => ({ ...scope, id: id(), rootRunId, runId: rootRunId, createdAt: new Date(second * 1000).toISOString() })
const picture = (available: boolean): DeliveryEvidence => ({ ...base(), kind: 'screenshot', computerStepId: id(), available })

test('a source has one record, whose picture may only turn up', () => {
  const first = store.deliveryEvidence.create(picture(false), 'step')
  // Each call of `picture` makes a new id, yet the first record comes back because the source is
  // the same.
  expect(store.deliveryEvidence.create(picture(false), 'step')).toEqual(first)
  const found = { ...first, available: true }
  expect(store.deliveryEvidence.create(picture(true), 'step')).toEqual(found)
  // A later report without the picture doesn't take it away again.
  expect(store.deliveryEvidence.create(picture(false), 'step')).toEqual(found)
  expect(store.deliveryEvidence.list(scope)).toEqual([found])
  expect(store.deliveryEvidence.get(first.id)).toEqual(found)
  // The id is already stored under 'step', so nothing is inserted for 'other' and the lookup by
  // source finds no record.
  expect(() => store.deliveryEvidence.create(first, 'other')).toThrow('evidence_id_taken')
})

test('a topic\'s evidence comes in pages', () => {
  const claims = [1, 2, 3].map((second) =>
    store.deliveryEvidence.create({ ...base(second), kind: 'unverified', label: `${second}`, source: 'agent' }, `${second}`))
  // The cursor itself is left out, which leaves the second and first claims, newest first. For
  // another Bot the same cursor gives an empty page.
  expect(store.deliveryEvidence.list(scope, { before: claims[2]?.id })).toEqual([claims[1], claims[0]])
  expect(store.deliveryEvidence.list({ ...scope, botId: id() }, { before: claims[2]?.id })).toEqual([])
})

test('a tool call belongs to the run of its message', () => {
  const botId = createBot(store).id
  const conversationId = store.topics.create({ botId }).id
  const call = (runId: string | null): string => {
    const message = store.messages.create({ conversationId, role: 'assistant', content: '', status: 'done', runId })
    return store.toolCalls.create({ messageId: message.id, toolCallId: 'c', tool: 't', summary: '' }).id
  }
  const runId = id()
  // Only the first call has a run: the second one's message has none, and the third id belongs to
  // no tool call.
  const found = [call(runId), call(null), id()].map((record) => store.deliveryEvidence.toolRun(record))
  expect(found).toEqual([{ runId, botId, conversationId }, undefined, undefined])
})
