/*
 * Checks which earlier trigger and result a question in a routine's topic resolves to. Every test
 * starts with a fresh store, one bot and one topic that is marked as a routine's. The helpers
 * stamp their messages from a shared clock that only moves forward, so the order of the calls is
 * the order of the messages in the topic. `ask` returns a closure, which lets a test change rows
 * after the question was written and look the reference up again.
 */
import { beforeEach, expect, test } from 'vitest'

import type { RoutineTriggerReport } from '#contract/routines/triggerReport.ts'

import type { NewRun } from '../runs/runsRepo.ts'
import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore } from '../testStore.ts'

let store: Store
let scope: { botId: string; conversationId: string }
let clock = 0
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  scope = { botId, conversationId: store.topics.create({ botId }).id }
  store.database.run("UPDATE conversations SET routine_id = 'routine'")
})

/** Final from the moment it was written on. */
function settle(id: string, at = ++clock): string {
  // Equal times in both columns make a message count as unchanged since it was written; clock 1
  // becomes 1970-01-01T00:00:01.000Z.
  store.database.run('UPDATE messages SET created_at = ?1, updated_at = ?1 WHERE id = ?2', new Date(at * 1000).toISOString(), id)
  return id
}
const write = (runId: string, routineTrigger?: RoutineTriggerReport): string =>
  settle(store.messages.create({ conversationId: scope.conversationId, role: 'user', content: 'Now', status: 'done', runId, routineTrigger }).id)
const report: RoutineTriggerReport = {
  routineRunId: crypto.randomUUID(), reason: 'cron', scheduledFor: '2026-01-01T00:00:00.000Z', paths: [], extraCount: 0,
}

/** A routine's run with its trigger and, once it is done, its result. */
function runRoutine(fields: Partial<NewRun> & { isDone?: boolean } = {}): { triggerId: string; resultId: string } {
  const { isDone = true, ...run } = fields
  const id = crypto.randomUUID()
  const triggerId = write(id, report)
  // Longer than the 5501 characters that a reference reads, so that the cut shows.
  const content = 'x'.repeat(6000)
  const resultId = settle(store.messages.create({ ...scope, role: 'assistant', content, status: 'done', runId: id }).id)
  createRun(store, { ...scope, id, kind: 'routine', automatic: true, messageId: resultId, userMessageId: triggerId, ...run })
  // The result message is 'done' either way; only the state of the run tells whether the trigger
  // was answered.
  if (isDone) store.runs.finish(id, 'done', 'stop')
  return { triggerId, resultId }
}
function ask() {
  const runId = createRun(store, scope).id
  const messageId = write(runId)
  return () => store.messages.routineTopicReference(scope.conversationId, scope.botId, messageId, runId)
}

test('a question in a routine\'s topic refers to the latest trigger and its own result', () => {
  runRoutine()
  const { triggerId, resultId } = runRoutine()
  const reference = ask()
  // Comes after the question, so it must not take the place of the second run.
  runRoutine()
  expect(reference()).toMatchObject({
    trigger: { id: triggerId, role: 'user', routineTrigger: report },
    result: { id: resultId, botId: scope.botId },
  })
  expect(reference()?.result.content).toHaveLength(5501)
  expect(reference()?.result).not.toHaveProperty('routineTrigger')
})

test('only what was final when the person wrote can be meant', () => {
  // Nothing precedes this question, so there is no trigger to find.
  expect(ask()()).toBeUndefined()
  const { triggerId, resultId } = runRoutine()
  const reference = ask()
  const change = (table: string, assignment: string, id: string): void =>
    void store.database.run(`UPDATE ${table} SET ${assignment} WHERE id = ?`, id)
  // Looks once with the change and once after undoing it, so the reference is known to have
  // vanished through that change alone.
  const isGone = (table: string, assignment: string, id: string, undo: string): boolean => {
    change(table, assignment, id)
    const gone = reference() === undefined
    change(table, undo, id)
    return gone && reference() !== undefined
  }
  // Compared as text, '2026' sorts after the clock's times in 1970, so the row looks changed after
  // the question.
  const late = "updated_at = '2026'"
  expect([
    isGone('messages', late, triggerId, 'updated_at = created_at'),
    isGone('messages', late, resultId, 'updated_at = created_at'),
    isGone('conversations', "archived_at = '2026'", scope.conversationId, 'archived_at = NULL'),
    isGone('conversations', 'routine_id = NULL', scope.conversationId, "routine_id = 'routine'"),
  ]).toEqual([true, true, true, true])

  // The latest trigger counts, even when only an older one has a result.
  runRoutine({ isDone: false })
  expect(ask()()).toBeUndefined()
  // This run is done, but a run that isn't automatic doesn't count as an answer to its trigger.
  runRoutine({ automatic: false })
  expect(ask()()).toBeUndefined()
})
