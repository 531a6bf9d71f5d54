/*
 * Checks plans, settings, budgets and child tasks against one store, which is set up anew with a
 * topic and a run before each test. Plans and settings are written with the version that the
 * writer saw, budgets count on from their stored snapshot, and tasks change only from states that
 * allow it. The last test follows two tasks, one to its end and one through a recovery.
 */
import { beforeEach, expect, test } from 'vitest'

import { DEFAULT_EXECUTION_LIMITS } from '#contract/execution/limits.ts'
import type { TodoItem } from '#contract/execution/todo.ts'

import { DEFAULT_LEVELS } from '../approvals/permissionsRepo.ts'
import type { TaskAuthority } from '../runs/taskAuthority.ts'
import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore } from '../testStore.ts'

let store: Store
let scope: { botId: string; conversationId: string }
let runId: string
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  scope = { botId, conversationId: store.topics.create({ botId }).id }
  runId = createRun(store, scope).id
})

test('of two writers who saw the same version, one changes the plan or the settings', () => {
  const items: TodoItem[] = [{ id: 'a', title: 'Read', status: 'pending' }]
  const source = { runId, messageId: runId, toolCallId: 'call' }
  const plan = store.todos.set(scope, { expectedVersion: 0, goal: 'Know', items }, source)
  expect(plan).toMatchObject({ goal: 'Know', items, source, version: 1 })
  // Version 0 was right before the first write and is stale now; the loser gets nothing back
  // instead of an error.
  expect(store.todos.set(scope, { expectedVersion: 0, goal: 'Other', items: [] })).toBeUndefined()
  // The items are the same and only the goal differs; the plan is expected to keep the source of
  // the first write although a later call is named here.
  expect(store.todos.set(scope, { expectedVersion: 1, goal: 'Know all', items }, { ...source, toolCallId: 'later' })).toMatchObject({ source, version: 2 })
  expect(store.todos.get(scope).goal).toBe('Know all')

  // Nothing was set for this scope yet: it reads as version 0, which is what the first writer
  // passes.
  expect(store.executionSettings.get(scope)).toMatchObject({ mode: 'execute', version: 0 })
  expect(store.executionSettings.set(scope, 0, { mode: 'plan' })).toMatchObject({ mode: 'plan', limits: DEFAULT_EXECUTION_LIMITS, version: 1 })
  expect(store.executionSettings.set(scope, 0, { mode: 'execute' })).toBeUndefined()
  expect(store.executionSettings.get(scope).mode).toBe('plan')
})

test('a group has one setting for all of its runs, and their use is summed up by topic', () => {
  const members = ['Eve', 'Bob'].map((name) => createBot(store, name))
  const { groupId, topicId: conversationId } = createGroup(store, members)
  expect(store.groupExecution.set(groupId, 0, { mode: 'plan' })).toMatchObject({ mode: 'plan', version: 1 })
  expect(store.groupExecution.set(groupId, 0, { mode: 'execute' })).toBeUndefined()
  expect(members.map(({ id: botId }) => store.executionSettings.forRuns({ botId, conversationId }).mode)).toEqual(['plan', 'plan'])
  for (const [index, { id: botId }] of members.entries()) {
    const { id } = createRun(store, { botId, conversationId, groupId })
    store.budgets.open(id, DEFAULT_EXECUTION_LIMITS)
    // open must come first, as change does nothing without a stored budget. Each member adds 2
    // requests, together 4, and only the second, with index 1, is exhausted.
    store.budgets.change(id, () => ({ requests: 2, maxDepth: index, exhaustedReason: index ? 'repeated_operation' : null }))
  }
  expect(store.groupExecution.usage(groupId, conversationId, null)).toMatchObject({ rootCount: 2, totals: { requests: 4, maxDepth: 1, exhaustedRoots: 1, repeatedRoots: 1 } })
  expect(store.groupExecution.usage(groupId, conversationId, runId)).toMatchObject({ rootCount: 0, totals: { requests: 0 } })
})

test('a budget counts from what is stored, and its cap is raised three times by half', () => {
  const limits = { ...DEFAULT_EXECUTION_LIMITS, costUsd: 2 }
  store.budgets.open(runId, limits)
  for (let count = 0; count < 3; count++) store.budgets.change(runId, ({ requests }) => ({ requests: requests + 1 }))
  // Opening again returns what is stored: the limits with the cap of 2, not the ones passed here,
  // and one version for each of the three changes.
  expect(store.budgets.open(runId, DEFAULT_EXECUTION_LIMITS)).toMatchObject({ limits, requests: 3, version: 3 })
  store.budgets.change(runId, () => ({ exhaustedReason: 'cost' }))
  // Each raise adds half of the first cap, not of the current one: 2 + 1 = 3, then 4, then 5. The
  // fourth is refused because the count has reached its maximum.
  expect([1, 2, 3, 4].map(() => store.budgets.raiseCost(runId)?.limits.costUsd)).toEqual([3, 4, 5, undefined])
  expect(store.budgets.get(runId)).toMatchObject({ exhaustedReason: null, costRaises: { count: 3, baseUsd: 2 } })
  // The snapshot is parsed before it is written, so a negative count never reaches the table.
  expect(() => store.budgets.change(runId, () => ({ tools: -1 }))).toThrow()
})

test('a child task works in a topic of its own, ends once, and can be resumed after a crash', () => {
  const add = (title: string) =>
    store.childTasks.create({ ...scope, parentTaskId: null, rootRunId: runId, parentRunId: runId, title, prompt: 'Do it', authority: authority() })
  const [first, second] = [add('first'), add('second')]
  const { ownTopicId, prompt, authority: kept } = store.childTasks.get(first.id) ?? {}
  expect([prompt, kept]).toEqual(['Do it', authority()])
  expect(store.topics.isInternal(ownTopicId ?? '')).toBe(true)

  const attempt = createRun(store, { botId: scope.botId, conversationId: ownTopicId ?? '' }).id
  expect(store.childTasks.start(first.id, attempt)).toMatchObject({ runId: attempt, status: 'running', version: 1 })
  // The second is still queued, which counts as under way just like running.
  expect(store.childTasks.liveOf(runId)).toHaveLength(2)
  expect(store.childTasks.archive(first.id)).toBeUndefined()
  expect(store.childTasks.finish(first.id, 'done', 'x'.repeat(16_001))).toMatchObject({ status: 'done', resultTruncated: true })
  expect(store.childTasks.finish(first.id, 'aborted')).toBeUndefined()

  const cut = createRun(store, scope).id
  store.childTasks.start(second.id, cut)
  const digest = '0'.repeat(64)
  const execution = { toolCallId: 'c', tool: 'send', botId: scope.botId, runId: cut, rootRunId: runId, attemptId: cut, argsDigest: digest, ordinal: 1 }
  // Left without an outcome, for the run that the task has now. Recovery asks for verification if
  // that run has an execution in the unknown state whose effect class isn't idempotent.
  store.toolJournal.create({ ...execution, effectClass: 'external', idempotencyKey: digest })
  store.recover()
  expect(store.childTasks.get(second.id)?.summary).toMatchObject({ status: 'interrupted', needsVerification: true })

  const page = store.childTasks.list(scope, { limit: 1 })
  expect(store.childTasks.list(scope, { limit: 1, before: page.nextBefore ?? '' }).items).toHaveLength(1)
  // Both have left the live states by now, one done and one interrupted; while a task is live,
  // neither call changes anything.
  store.childTasks.archive(first.id)
  store.childTasks.remove(second.id)
  expect([store.childTasks.list(scope).items, store.childTasks.list(scope, { archived: true }).items.map(({ id }) => id)]).toEqual([[], [first.id]])
})

/** The rights of a run that works in one folder. */
function authority(): TaskAuthority {
  const path = '/work'
  const root = { id: 'home', role: 'primary', path, canonicalPath: path, device: null, inode: null } as const
  // The const assertion makes the roots a readonly tuple, so the value returned below lists them
  // again in an ordinary array.
  const boundary = { boundaryVersion: 1, conflict: 'none', roots: [root], revision: 0, primaryId: 'home', primaryPath: path } as const
  return {
    source: { ...scope, runId, messageId: runId },
    permissions: { levels: { ...DEFAULT_LEVELS }, network: { allowAll: true, domains: [] } },
    mode: 'execute',
    workplace: {
      value: { home: path, folders: [], currentId: 'home' },
      cwd: path,
      roots: [path],
      home: path,
      boundary: { ...boundary, roots: [root], readRoots: [path], writeRoots: [path], denyWriteRoots: [] },
    },
  }
}
