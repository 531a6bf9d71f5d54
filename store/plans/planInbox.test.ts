/*
 * Runs the two inbox sources for plans against a test store and checks which messages count as
 * waiting. Before each test a new store and group are set up with a current cycle. Cards and
 * messages go in through the store, while runs and steps are written straight into their tables,
 * so that a test can change one condition at a time. The lists are read through one helper, which
 * also holds the counts and the sidebar against them.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupPlanCard } from '#contract/groups/planCard.ts'

import type { InboxRow } from '../inbox/source.ts'
import type { Store } from '../store.ts'
import { createBot, createTestStore, insertRow, type Row } from '../testStore.ts'
import { planActionInboxSource, planInboxSource } from './planInbox.ts'
import { createPlanCard } from './testPlan.ts'

const cycleId = crypto.randomUUID()
const root = crypto.randomUUID()

let store: Store
let group: Group
beforeEach((test) => {
  store = createTestStore(test)
  group = store.groups.create({ name: 'Team', botIds: [createBot(store).id, createBot(store).id] })
  // Both sources join `group_cycles`, so without this row nothing of the group would be found.
  store.database.run('INSERT INTO group_cycles (group_id, cycle_id) VALUES (?, ?)', group.id, cycleId)
})

/**
 * With `originRunId` set to `root`, the card's `budgetRootRunId` becomes `root` as well, which the
 * test of a held plan relies on.
 */
function post(fields: Partial<GroupPlanCard> = {}): string {
  const card = createPlanCard({ groupId: group.id, cycleId, originRunId: root, ...fields })
  return store.groupPlans.create(group.conversationId, group.coordinatorBotId, card).id
}
function say(usage: Message['usage']): string {
  const { conversationId, coordinatorBotId: botId } = group
  return store.messages.create({ conversationId, botId, role: 'assistant', content: '', status: 'done', usage }).id
}
/**
 * `row` is spread last, so a test can override the group, the cycle or the JSON.
 */
const addRun = (row: Row, workflow: object = {}): string =>
  insertRow(store, 'group_workflow_runs', { group_id: group.id, cycle_id: cycleId, workflow_json: JSON.stringify(workflow), ...row })
/**
 * The values go in by position and must follow the order of the table's columns. The step is 'a'
 * and blocked, which is what the decisions below refer to.
 */
const addStep = (runId: string, decisionMessageId: string | null = null): void =>
  void store.database.run("INSERT INTO group_workflow_steps VALUES (?, 'a', NULL, 'blocked', ?)", runId, decisionMessageId)

/** The messages that wait, as the source selects them; its count and the sidebar must tell the same. */
function waiting({ select, counts }: { select: string; counts: Record<string, string> }): string[] {
  const rows = store.database.all<InboxRow>(select)
  for (const sql of Object.values(counts)) expect(store.database.get(sql)).toEqual({ count: rows.length })
  // Checked just for a non-empty list: when one source is empty, the other may still keep the
  // group waiting.
  if (rows.length > 0) expect(store.sidebar.get(`group:${group.id}`)?.waitingForPlan).toBe(true)
  return rows.map(({ messageId }) => messageId)
}
const plans = (): string[] => waiting(planInboxSource)
const actions = (): string[] => waiting(planActionInboxSource)

test('only the newest plan of a cycle waits, until it starts or the group stops', () => {
  post()
  const id = crypto.randomUUID()
  const newest = post({ id, status: 'starting' })
  // Posted last but for another cycle. The query filters by cycle before it takes the highest
  // rowid, so this card doesn't hide `newest`.
  post({ cycleId: crypto.randomUUID() })
  expect(plans()).toEqual([newest])
  store.groups.update(group.id, { paused: true })
  expect(plans()).toEqual([])
  store.groups.update(group.id, { paused: false })
  store.topics.archive(group.conversationId)
  expect(plans()).toEqual([])
  store.topics.restore(group.conversationId)
  expect(plans()).toEqual([newest])
  // A run under the card's own id ends the wait, although the card itself still says 'starting'.
  addRun({ id, status: 'running' })
  expect(plans()).toEqual([])
  expect(store.sidebar.get(`group:${group.id}`)?.waitingForPlan).toBe(false)
})

test('a plan that replaces another waits while that one goes on', () => {
  const replaced = addRun({ status: 'waiting' })
  const messageId = post({ replacesWorkflowRunId: replaced })
  expect(plans()).toEqual([messageId])
  // The card stays 'pending', but it may wait only while the run it replaces is running or
  // waiting.
  store.database.run("UPDATE group_workflow_runs SET status = 'failed'")
  expect(plans()).toEqual([])
})

test('a started plan waits for more budget or while it is held', () => {
  const [id, held] = [crypto.randomUUID(), crypto.randomUUID()]
  const messageId = post({ id, status: 'started' })
  addRun({ id, status: 'failed' }, { progress: { stoppedReason: 'cost' } })
  // Stopping for cost is not enough: the failed run must also have a blocked step.
  expect(plans()).toEqual([])
  addStep(id)
  expect(plans()).toEqual([messageId])
  // This later run in the same cycle rules out the wait for more budget, and as it has no hold
  // yet, nothing waits.
  addRun({ id: held, status: 'running', budget_root_run_id: root })
  expect(plans()).toEqual([])
  // The held run has another id than the card and is matched through the shared budget root,
  // `root`.
  store.database.run('UPDATE group_workflow_runs SET workflow_json = ? WHERE id = ?', '{"progress":{"hold":{"kind":"owner"}}}', held)
  expect(plans()).toEqual([messageId])
})

test('a decision waits while its step does, also in a paused group', () => {
  const [blocked, reviewed] = [addRun({ status: 'running' }), addRun({ status: 'waiting' })]
  const decide = (workflowRunId: string): string =>
    say({ groupWorkflowDecision: { state: 'pending', groupId: group.id, workflowRunId, stepId: 'a' } })
  const [step, review] = [decide(blocked), decide(reviewed)]
  // Both runs are live, but neither points back to its message yet, through a step's decision or
  // through `manualReviewMessageId`.
  expect(actions()).toEqual([])
  addStep(blocked, step)
  store.database.run("UPDATE group_workflow_runs SET workflow_json = json_object('manualReviewMessageId', ?) WHERE id = ?", review, reviewed)
  store.groups.update(group.id, { paused: true })
  // Compared as sets, since the query gives no order.
  expect(new Set(actions())).toEqual(new Set([step, review]))
  store.database.run("UPDATE group_workflow_runs SET status = 'passed'")
  expect(actions()).toEqual([])
})

test('the end of all attempts waits until the person has decided', () => {
  const messageId = say({ groupPlanLimit: { groupId: group.id, cycleId } })
  store.groupPlans.saveAttemptState(group.id, { cycleId, status: 'waiting', messageId })
  expect(actions()).toEqual([messageId])
  // The message is unchanged; the state saved under the group's key is what takes it off the list.
  store.groupPlans.saveAttemptState(group.id, { cycleId, status: 'resolved', messageId })
  expect(actions()).toEqual([])
})

test('an item shows its card or message, and fails once that is gone', () => {
  // `say(null)` makes a message without a card, which is enough for an action's item but not for a
  // plan's.
  const [plan, action] = [post(), say(null)]
  const row = (messageId: string): InboxRow => ({ id: messageId, at: '', messageId })
  const { id: groupId, conversationId } = group
  expect(planInboxSource.item(store, row(plan))).toEqual({ messageId: plan, conversationId, groupId, card: store.groupPlans.get(plan)?.card })
  expect(planActionInboxSource.item(store, row(action))).toEqual({ groupId, message: store.messages.get(action) })
  expect(() => planInboxSource.item(store, row(action))).toThrow('group_plan_inbox_unavailable')
  store.messages.remove(action)
  expect(() => planActionInboxSource.item(store, row(action))).toThrow('group_plan_action_unavailable')
})
