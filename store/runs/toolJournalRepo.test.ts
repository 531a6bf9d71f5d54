/*
 * Drives the tool journal against a fresh test store and checks both the stored entries and the
 * events they leave in the run log. An execution is created as started, then finished, restarted
 * or settled by recovery. The helpers fill in default fields, so each test varies just what it is
 * about. The ordinal also yields the idempotency key, so entries in one test need different
 * ordinals.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore } from '../testStore.ts'
import type { NewToolExecution } from './toolJournalRepo.ts'

let store: Store
let runId: string
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  runId = createRun(store, { botId, conversationId: store.topics.create({ botId }).id }).id
})

/**
 * Pads the hex form to 64 characters, so digest(255) is 62 zeros followed by ff.
 */
const digest = (number = 0): string => number.toString(16).padStart(64, '0')
const start = (ordinal = 1, fields: Partial<NewToolExecution> = {}) =>
  store.toolJournal.create({
    botId: 'bot', runId, rootRunId: 'root', attemptId: 'first', toolCallId: 'call', tool: 'send_mail', effectClass: 'external',
    argsDigest: digest(), ordinal, idempotencyKey: digest(ordinal), ...fields,
  })
const events = () => store.runEvents.after(0, 500, 'execution.').map(({ kind, payload }) => [kind, payload])

test('a call is in the journal before it runs, and again when it runs anew', () => {
  const { id, ...created } = start()
  expect(store.toolJournal.byKey(digest(1))).toEqual({ id, ...created })
  store.toolJournal.finish(id, 'failed', { digest: digest(7), summary: 'x'.repeat(1000) })
  // A second finish without a result keeps the digest and summary of the first, yet logs another
  // event.
  store.toolJournal.finish(id, 'failed')
  expect(store.toolJournal.get(id)).toMatchObject({ state: 'failed', attempts: 1, resultDigest: digest(7), resultSummary: 'x'.repeat(600) })

  const attempt = { runId, toolCallId: 'again', attemptId: 'second' }
  expect(store.toolJournal.restart(id, attempt)).toEqual({
    ...created, ...attempt, id, attempts: 2, state: 'started', updatedAt: expect.any(String),
  })
  // A claim changes the attempt but adds no event, so the log below still ends with the restart.
  store.toolJournal.claim(id, 'third')
  expect(store.toolJournal.get(id)?.attemptId).toBe('third')
  expect(events().map(([kind]) => kind)).toEqual(['execution.started', 'execution.finished', 'execution.finished', 'execution.restarted'])
  expect(() => store.toolJournal.restart('missing', attempt)).toThrow('Tool journal entry missing')
  expect(() => start()).toThrow('UNIQUE')
  expect(events()).toHaveLength(4)
})

test('what a crash cut off may have happened: it is unknown afterwards, once and for all', () => {
  const done = start(1)
  store.toolJournal.finish(done.id, 'done')
  // The second entry names a run that has no row; recovery must settle it too, though the log then
  // ends with the event of the first.
  const cut = [start(2), start(3, { runId: 'forgotten' })]
  expect(store.toolJournal.recover()).toEqual(cut)
  expect(store.toolJournal.recover()).toEqual([])
  const [first, second] = cut.map(({ id }) => store.toolJournal.require(id))
  expect([first?.state, second?.state, first?.finishedAt]).toEqual(['unknown', 'unknown', second?.finishedAt])
  expect(events().at(-1)).toEqual(['execution.finished', { executionId: cut[0]?.id, state: 'unknown' }])
  expect(store.toolJournal.uncertain(runId)).toEqual([first])
  expect(store.toolJournal.uncertainCount(runId)).toBe(1)
})

test('pages hold the executions of a run in order, and an identity shows that it has too many', () => {
  const all = store.database.transaction(() => Array.from({ length: 202 }, (_, index) => start(index + 1)))
  // Many entries can share a creation time, so the id breaks ties.
  const inOrder = all.toSorted((a, b) => (a.createdAt + a.id < b.createdAt + b.id ? -1 : 1))
  // A limit of 0 is raised to 1, and 500 is lowered to 200.
  expect(store.toolJournal.forRun(runId, { limit: 0 })).toEqual(inOrder.slice(0, 1))
  expect(store.toolJournal.forRun(runId, { limit: 500 })).toHaveLength(200)
  expect(store.toolJournal.forRun(runId, { after: inOrder[199]?.id })).toEqual(inOrder.slice(200))
  // Of 202 matches 201 come back, in order of creation: one above a full page of 200 reveals the
  // excess.
  expect(store.toolJournal.identity('root', 'send_mail', digest())).toEqual(all.slice(0, 201))
})
