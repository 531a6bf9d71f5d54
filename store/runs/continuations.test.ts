/*
 * Exercises the ledgers and intents of continuations against a store that is created anew for each
 * test. The ids are made once for the module and can be shared, since no test sees another's rows.
 * The helpers fill in a complete intent, so that each test names only the fields it is about. What
 * is checked is mostly what survives a second write: which fields are replaced, which are kept,
 * and which version of a result a run may take.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createTestStore } from '../testStore.ts'
import type { NewContinuationIntent } from './continuationIntentsRepo.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const id = (): string => crypto.randomUUID()
const root = id()
const ids = { rootRunId: root, botId: id(), conversationId: id() }
/**
 * Every optional field is null unless overridden, so a second save made with this helper also
 * clears what the first one had set.
 */
const intent = (fields: Partial<NewContinuationIntent> = {}): NewContinuationIntent => ({
  ...ids, kind: 'parent', subjectId: '', runId: null, authorityRef: null, planVersion: null, planFingerprint: null, progress: null,
  triggerId: null, groupId: null, taskId: null, pauseState: 'clear', pauseReason: null, taskVersion: null, dispatchedRunId: null, ...fields,
})
const summary = (subjectId: string, taskVersion: number) => store.continuationIntents.save(intent({ kind: 'summary', subjectId, taskVersion }))
/**
 * Reduces the undispatched intents to pairs of subject and version, the two values by which a
 * batch names a result.
 */
const waiting = () => store.continuationIntents.undispatched(root, 1000).map(({ subjectId, taskVersion }) => [subjectId, taskVersion])

test('a root has one ledger, whose counters are replaced', () => {
  const counters = { rootRunId: root, used: 1, idleTodo: 0, idleParent: 0, idleSummary: 0 }
  store.continuationLedgers.save(counters)
  expect(store.continuationLedgers.save({ ...counters, used: 2, idleParent: 1 })).toMatchObject({ used: 2, idleParent: 1 })
  expect(store.continuationLedgers.get(root)).toMatchObject({ used: 2, idleParent: 1 })
  // Neither bad call reaches the table: -1 isn't a count and 'root' isn't an id. The single row
  // counted below is still the one from the second save.
  expect(() => store.continuationLedgers.save({ ...counters, used: -1 })).toThrow()
  expect(() => store.continuationLedgers.get('root')).toThrow()
  expect(store.continuationLedgers.count()).toBe(1)
  // An intent of the same root shows that releasing the ledger leaves the other table alone.
  store.continuationIntents.save(intent())
  store.continuationLedgers.release(root)
  expect([store.continuationLedgers.get(root), store.continuationIntents.has(root)]).toEqual([undefined, true])
})

test('saving an intent again keeps its identity and replaces the rest', () => {
  const first = store.continuationIntents.save(intent({ runId: id(), planVersion: 1 }))
  const second = store.continuationIntents.save(intent({ planVersion: 2 }))
  // The second save gave no `runId`, and the first one's is gone: a save replaces instead of
  // merging. Only the id and the creation time carry over.
  expect(second).toEqual({ ...first, runId: null, planVersion: 2 })
  expect(store.continuationIntents.pageRoot(root)).toEqual([second])
  expect(store.continuationIntents.page(ids.conversationId)).toEqual([second])
  expect([store.continuationIntents.delete(root, 'parent'), store.continuationIntents.delete(root, 'parent')]).toEqual([true, false])
})

test('a pause keeps what it isn\'t told and makes no intent', () => {
  // With no intent stored there is nothing to pause, and the call must not create a row.
  store.continuationIntents.pause(root, 'paused', 'needs_user')
  expect(store.continuationIntents.has(root)).toBe(false)
  const runId = id()
  store.continuationIntents.save(intent({ runId, planVersion: 3 }))
  store.continuationIntents.pause(root, 'paused', 'needs_user')
  // Writes the fingerprint and the progress only; the pause set just before has to survive it.
  store.continuationIntents.baseline(root, 'abc', 4)
  expect(store.continuationIntents.get(root, 'parent')).toMatchObject({
    runId, planVersion: 3, pauseState: 'paused', pauseReason: 'needs_user', planFingerprint: 'abc', progress: 4,
  })
  // The context names a plan version but no run, so 5 replaces 3 while `runId` stays. The null
  // reason is written as given and clears the old one.
  store.continuationIntents.pause(root, 'clear', null, { planVersion: 5 })
  expect(store.continuationIntents.get(root, 'parent')).toMatchObject({ runId, planVersion: 5, pauseState: 'clear', pauseReason: null })
})

test('a run takes exactly the results that it was queued for, and none that came later', () => {
  const batch = ['task 0', 'task 1', 'task 2'].map((subjectId) => ({ subjectId, version: 1 }))
  for (const { subjectId, version } of batch) summary(subjectId, version)
  const runId = id()
  // Marking the batch with a run takes all three out of the waiting list; null for 'task 0' alone
  // puts that one back.
  store.continuationIntents.dispatched(root, batch, runId)
  expect(waiting()).toEqual([])
  store.continuationIntents.dispatched(root, batch.slice(0, 1), null)
  expect(waiting()).toEqual([['task 0', 1]])

  // 'task 1' now stands at version 2, while the batch still names version 1. Consuming the batch
  // therefore removes 'task 0' and 'task 2' and leaves 'task 1', and marking the old batch once
  // more doesn't take version 2 out of the waiting list.
  summary('task 1', 2)
  expect(() => store.continuationIntents.consume(root, [...batch, { subjectId: 'x', version: -1 }])).toThrow()
  store.continuationIntents.consume(root, batch)
  expect(store.continuationIntents.pageRoot(root).map(({ subjectId }) => subjectId)).toEqual(['task 1'])
  store.continuationIntents.dispatched(root, batch, runId)
  expect([waiting(), store.continuationIntents.undispatched(root, 0)]).toEqual([[['task 1', 2]], []])
})

test('a walk over the roots goes on after one that was released', () => {
  const roots = [id(), id(), id()].toSorted()
  // Two intents for each root would show up as duplicates if the walk listed rows instead of
  // distinct roots.
  for (const rootRunId of roots) for (const kind of ['parent', 'worktree'] as const) store.continuationIntents.save(intent({ rootRunId, kind }))
  const [first = '', ...others] = store.continuationIntents.roots(null, 1)
  expect([first, others]).toEqual([roots[0], []])
  // The cursor's own rows are gone now. The walk compares ids by order and doesn't look the cursor
  // up, so it still goes on with the other two.
  store.continuationIntents.release(first)
  expect(store.continuationIntents.roots(first, 500)).toEqual(roots.slice(1))
  // A page holds 1 to 500 roots, so 501 throws, as does a cursor that isn't an id.
  expect(() => store.continuationIntents.roots(null, 501)).toThrow()
  expect(() => store.continuationLedgers.roots('after', 1)).toThrow()
})
