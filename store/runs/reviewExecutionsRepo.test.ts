/*
 * Covers the life of a stored review: finding it by folder, tool call, run or task, collecting its
 * findings, paging, recovery after a restart and giving up its snapshot. The `review` helper
 * writes a complete record and returns its summary for comparison. Each test starts with an empty
 * store, but the clock that the helper uses runs on through the module.
 */
import { beforeEach, expect, test } from 'vitest'

import type { ReviewSummary } from '#contract/changes/review.ts'

import type { Store } from '../store.ts'
import { createTestStore, insertRow } from '../testStore.ts'
import type { StoredReview } from './reviewExecutionsRepo.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
})

const id = (): string => crypto.randomUUID()
const scope = { botId: id(), conversationId: id() }
/**
 * Goes up by a millisecond for each review, so no two share a creation time and newest first is
 * unambiguous.
 */
let time = 0

function review(summary: Partial<ReviewSummary> = {}, source: Partial<StoredReview['source']> = {}, toolCallId = 'call'): ReviewSummary {
  const at = new Date(++time).toISOString()
  const full: ReviewSummary = {
    ...scope, id: id(), parentRunId: id(), taskId: null, rootId: 'root', status: 'done', scope: 'turn', freshness: 'current', findingsCount: 0,
    snapshotHash: '0'.repeat(64), coverage: { capturedFiles: 1, complete: true }, createdAt: at, updatedAt: at, ...summary,
  }
  // Read after the overrides are merged, so a changed Bot or conversation in the summary reaches
  // the source as well.
  const { botId, conversationId } = full
  const asked = { botId, conversationId, runId: id(), messageId: id(), ...source }
  store.reviews.create({ summary: full, source: asked, root: '/work', bytes: 5 }, toolCallId)
  return full
}
const ids = (reviews: StoredReview[]) => reviews.map(({ summary }) => summary.id)

test('a folder\'s latest review is one that came to something, in a group of any member', () => {
  const done = review()
  const found = review({ status: 'error', findingsCount: 2, conversationId: id() })
  // Newer than the two before it, but it failed without findings and must be passed over.
  review({ status: 'error' })
  const groupId = id()
  const shared = review({ botId: id() }, { groupId })
  const latest = (where: { groupId?: string; conversationId?: string }) =>
    store.reviews.latestForFolder({ botId: scope.botId, root: '/work', ...where })?.summary.id
  // Without a filter the failed review with two findings wins, being newer than the finished one.
  // Within the conversation only the finished one is left. The group's review is found although
  // another Bot made it, and an unknown group has none.
  expect([latest({}), latest({ conversationId: scope.conversationId }), latest({ groupId }), latest({ groupId: id() })])
    .toEqual([found.id, done.id, shared.id, undefined])
})

test('a tool call that runs again finds the review that it started; a restart marks what it cut off', () => {
  const running = review({ status: 'running' }, {}, 'call-1')
  const done = review()
  // The run and the tool call have to match together: the same run with 'call-2' finds nothing.
  expect(store.reviews.duplicate(running.parentRunId, 'call-1')?.summary).toEqual(running)
  expect(store.reviews.duplicate(running.parentRunId, 'call-2')).toBeUndefined()
  // Only the running review is marked; the finished one must come back unchanged.
  store.reviews.recover()
  expect(store.reviews.get(running.id)?.summary).toMatchObject({ status: 'interrupted', freshness: 'checking', createdAt: running.createdAt })
  expect(store.reviews.get(done.id)?.summary).toEqual(done)
})

test('the findings are those of every attempt at the review, and no others', () => {
  const taskId = id()
  const { id: reviewId, createdAt: created_at } = review({ status: 'queued' })
  const summary = store.reviews.get(reviewId)?.summary
  // The review was created without a task, so the link is added by saving the summary again.
  if (summary) store.reviews.save({ ...summary, taskId })
  const task = { id: taskId, bot_id: scope.botId, root_run_id: id(), parent_run_id: id(), status: 'done', created_at, updated_at: created_at }
  insertRow(store, 'task_instances', task)
  const runs = [id(), id()]
  for (const runId of runs) store.database.run('INSERT INTO task_attempts VALUES (?, ?)', taskId, runId)
  // Even numbers go to the first run and odd ones to the second, so the full list needs both
  // attempts. The number also serves as the creation time and so fixes the order.
  const add = (number: number, run_id = runs[number % 2] ?? '', root = '/work') => {
    const place = { bot_id: scope.botId, conversation_id: scope.conversationId, root, path: `${number}.ts` }
    insertRow(store, 'review_findings', { ...place, run_id, severity: 'bug', message: 'Wrong', created_at: new Date(number).toISOString() })
  }
  for (let number = 0; number < 200; number += 1) add(number)
  // One finding of an unrelated run and one in another folder. If either were counted, there would
  // be 201 and the result would be marked as truncated.
  add(200, id())
  add(200, runs[0], '/elsewhere')
  const { findings, truncated } = store.reviews.findings(reviewId)
  expect([findings.length, findings[0]?.path, findings.at(-1)?.path, truncated]).toEqual([200, '0.ts', '199.ts', false])
  // Exactly 200 findings still fit. This one is the 201st and the latest, so the list stays the
  // same and only the flag changes.
  add(200)
  expect(store.reviews.findings(reviewId)).toEqual({ findings, truncated: true })
  expect([store.reviews.forRun(runs[1] ?? ''), store.reviews.forTask(taskId)].map((found) => found?.summary.id)).toEqual([reviewId, reviewId])
})

test('a topic\'s reviews come in pages, which end at a cursor from elsewhere', () => {
  const [first, second, third] = [review(), review({ rootId: 'other' }), review()]
  const elsewhere = review({ conversationId: id() })
  expect(ids(store.reviews.list(scope, { limit: 2 }))).toEqual([third.id, second.id])
  expect(ids(store.reviews.list(scope, { before: second.id }))).toEqual([first.id])
  expect(ids(store.reviews.list(scope, { rootId: 'root' }))).toEqual([third.id, first.id])
  // The cursor's review has `rootId` 'other' and isn't part of the filtered list, so the page is
  // empty and doesn't start over from the top. A cursor from another conversation ends the same
  // way.
  expect(store.reviews.list(scope, { before: second.id, rootId: 'root' })).toEqual([])
  expect(store.reviews.list(scope, { before: elsewhere.id })).toEqual([])
  // With more than 60 reviews stored, a page holds 20 by default and at most 50, even when 80 are
  // asked for.
  store.database.transaction(() => Array.from({ length: 60 }, () => review()))
  expect([store.reviews.list(scope).length, store.reviews.list(scope, { limit: 80 }).length]).toEqual([20, 50])
})

test('snapshots of finished reviews can be given up', () => {
  const old = review()
  review({ status: 'running' })
  const later = review()
  // Three reviews of 5 bytes each; the running one counts too.
  expect(store.reviews.usage()).toBe(15)
  // The running review is left out although it is older than the limit, and the last one isn't
  // older than its own creation time.
  expect(ids(store.reviews.expired(later.createdAt))).toEqual([old.id])
  store.reviews.expire(old.id)
  // Giving up one snapshot takes its 5 bytes off the sum, and the review isn't offered a second
  // time.
  expect([store.reviews.usage(), store.reviews.expired(later.createdAt)]).toEqual([10, []])
})
