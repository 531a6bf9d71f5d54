/*
 * Checks what the group task summary reports for a message: how many tasks or plan steps it led
 * to, how many are done, and which Bots were woken for it. Before each test a fresh store gets a
 * group of two Bots and one finished user message, and the helpers hang tasks and plans on that
 * message. Plan rows and status changes are written straight into the tables, so a test can set
 * exactly the state that the SQL reads. Most tests then ask for the summary, change one thing and
 * ask again.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Group } from '#contract/groups/group.ts'
import type { HandoffSpec } from '#contract/groups/handoff.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'

let store: Store
let group: Group
let lead: string
let member: string
let messageId: string
beforeEach((test) => {
  store = createTestStore(test)
  ;[lead, member] = [createBot(store, 'Lead').id, createBot(store, 'Member').id]
  group = store.groups.create({ name: 'Team', botIds: [lead, member] })
  messageId = store.messages.create({ conversationId: group.conversationId, role: 'user', content: 'Please', status: 'done' }).id
})

/** A task that the message asked for, closed unless it stays open. */
function assign(status: 'open' | 'done' | 'cancelled' = 'open'): string {
  const { id } = store.groupTasks.create({ groupId: group.id, createdByBotId: lead, assigneeBotId: member, title: 't', instructions: 'i' })
  store.groupTasks.bindUserSource(id, messageId)
  if (status !== 'open') store.groupTasks.finish(id, member, status)
  return id
}
/**
 * The id is passed twice on purpose: the ids end up in an SQL IN list, so a duplicate must not
 * double any count.
 */
const batches = () => store.groupTasks.summary({ groupId: group.id, messageIds: [messageId, messageId] }).batches

function addPlan(steps: Record<string, [status: string, taskId: string | null]>, fields: { status?: string; sourceMessageId?: string } = {}): string {
  const { status = 'running', sourceMessageId = messageId } = fields
  // Only plans whose source kind is "dynamic" are counted. All plans made here share the cycle 'c'
  // and the budget root 'root', which is what makes a later one the replacement of a cancelled
  // one.
  const workflow = { workflow_json: '{"source":{"kind":"dynamic"}}', budget_root_run_id: 'root' }
  const id = insertRow(store, 'group_workflow_runs', { group_id: group.id, cycle_id: 'c', status, source_message_id: sourceMessageId, ...workflow })
  for (const [stepId, [stepStatus, taskId]] of Object.entries(steps)) {
    store.database.run('INSERT INTO group_workflow_steps VALUES (?, ?, ?, ?, NULL)', id, stepId, taskId, stepStatus)
  }
  return id
}

test('a message\'s tasks are done when nothing works on them any more', () => {
  // Three tasks: one done, one done but about to get a run (busy), one open.
  const [, busy] = [assign('done'), assign('done'), assign()]
  const run = createRun(store, { botId: member, conversationId: group.conversationId, groupId: group.id, taskId: busy })
  // The queued run holds back the busy task although its status is done, so only the first counts:
  // 1 of 3. Once the run has finished it is 2 of 3.
  expect(batches()).toEqual([{ messageId, count: 3, done: 1 }])
  store.runs.finish(run.id, 'done', 'stop')
  expect(batches()).toEqual([{ messageId, count: 3, done: 2 }])
  // Without message ids only the topic's counts are filled in. A done task is closed here whether
  // or not a run still works on it.
  expect(store.groupTasks.summary({ groupId: group.id })).toEqual({ openCount: 1, closedCount: 2, batches: [], collaborations: [] })
  expect(store.groupTasks.summary({ groupId: group.id, origin: 'coordinator' })).toMatchObject({ openCount: 0, closedCount: 0 })
})

test('a task that was replaced when its step was tried again does not count', () => {
  const [first, second] = [assign('cancelled'), assign('done')]
  // The plan gets a foreign source message, so it doesn't take over this message's batch and the
  // tasks themselves are counted.
  const workflowRunId = addPlan({ write: ['running', second] }, { sourceMessageId: crypto.randomUUID() })
  const anything = { workflow: null, files: [], form: null, condition: null, deliverables: [], acceptance: [] }
  const spec: HandoffSpec = { ...anything, workflowStep: { workflowRunId, stepId: 'write' } }
  // The handoff ties the cancelled task to the step "write", which now belongs to the second task.
  // That mismatch is what drops the first from the count, leaving 1.
  store.groupHandoffs.create({ taskId: first, spec, baseFolder: null })
  expect(batches()).toEqual([{ messageId, count: 1, done: 0 }])
  store.database.run("UPDATE group_workflow_steps SET status = 'passed'")
  expect(batches()).toEqual([{ messageId, count: 1, done: 1 }])
})

test('a plan counts by its steps, a cancelled one by those of its replacement', () => {
  addPlan({ a: ['passed', null], b: ['skipped', null], c: ['running', null] })
  // A plan alone yields no batch, since batches start from messages that have tasks.
  expect(batches()).toEqual([])
  assign()
  // One open task is enough for the plan to appear, and its steps replace the task count: passed
  // and skipped make 2 of 3.
  expect(batches()).toEqual([{ messageId, count: 3, done: 2 }])
  // This must come before the next plan is added, because the update has no WHERE and would cancel
  // that one too.
  store.database.run("UPDATE group_workflow_runs SET status = 'cancelled'")
  // The replacement is found by cycle and budget root, not by message, so its own source may
  // differ. Its step "ready" isn't done: 1 of 2.
  addPlan({ a: ['passed', null], b: ['ready', null] }, { sourceMessageId: crypto.randomUUID() })
  expect(batches()).toEqual([{ messageId, count: 2, done: 1 }])
})

test('a message shows whom it woke', () => {
  const taskId = assign()
  const scope = { botId: member, conversationId: group.conversationId, groupId: group.id }
  const parent = createRun(store, { ...scope, botId: lead, messageId })
  const wake = { ...scope, kind: 'wake', parentRunId: parent.id } as const
  // A wake whose trigger key doesn't start with "tool:" is left out of the result.
  createRun(store, { ...wake, triggerKey: 'background_finished:1' })
  const [first, second] = [createRun(store, { ...wake, triggerKey: 'tool:1', taskId }), createRun(store, { ...wake, triggerKey: 'tool:2' })]
  const woken = store.groupTasks.summary({ groupId: group.id, messageIds: [messageId] }).collaborations
  const expected = { messageId, targetBotId: member, status: 'queued' }
  // Sets ignore order: runs created in the same instant are sorted by id, which the test can't
  // foresee. Only the run with a task of this group reports a thread.
  expect(new Set(woken)).toEqual(
    new Set([
      { ...expected, runId: first.id, threadId: group.conversationId },
      { ...expected, runId: second.id, threadId: null },
    ]),
  )
})
