/*
 * Checks the store's groupAcp queries against a store and a two-member group built anew for each
 * test. The helpers write messages, runs and tasks that share one group, its topic and one cycle
 * id; the tests then change rows through raw SQL or other repos and read them back through
 * groupAcp. Most cases differ from a matching row in one respect, such as another cycle, speaker
 * or topic, so that each condition of a query is seen to count.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import type { Group } from '#contract/groups/group.ts'
import type { Run } from '#contract/runs/run.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'

const cycleId = crypto.randomUUID()

let store: Store
let group: Group
let lead: string
let member: string
beforeEach((test) => {
  store = createTestStore(test)
  ;[lead, member] = [createBot(store, 'Lead').id, createBot(store, 'Member').id]
  group = store.groups.create({ name: 'Team', botIds: [lead, member] })
})

/**
 * Stores a finished message in the group's topic. Its usage carries the receipts that completion,
 * planConclusion and planPublished read, and the speaker matters because planConclusion hears only
 * the coordinator.
 */
const say = (usage: Message['usage'], botId = lead): string =>
  store.messages.create({ conversationId: group.conversationId, botId, role: 'assistant', content: '', status: 'done', usage }).id
/**
 * The given fields are spread last, so a test can move a run to a thread or another cycle.
 */
const addRun = (fields: Partial<Run> = {}): string =>
  createRun(store, { botId: member, conversationId: group.conversationId, groupId: group.id, cycleId, ...fields }).id
const assign = () => store.groupTasks.create({ groupId: group.id, createdByBotId: lead, assigneeBotId: member, title: 't', instructions: 'i' })

test('a topic keeps the folders of its editor; what can not be read counts as none', () => {
  const { groupAcp } = store
  const topicId = group.conversationId
  const root = { id: crypto.randomUUID(), path: '/x', device: '1', inode: '2' }
  expect(groupAcp.roots(topicId)).toBeUndefined()
  groupAcp.setRoots(topicId, [root])
  // The schema wants at least one folder and parses before the write, so the roots stored above
  // survive the refused call.
  expect(() => groupAcp.setRoots(topicId, [])).toThrow()
  expect(groupAcp.roots(topicId)).toEqual([root])
  // The first value fails as JSON, the second parses but holds too few folders; both read as
  // undefined instead of throwing.
  for (const value of ['not json', '[]']) {
    store.database.run('UPDATE settings SET value = ? WHERE key = ?', value, `acp-group-roots:${topicId}`)
    expect(groupAcp.roots(topicId)).toBeUndefined()
  }
  for (const previous of ['a', 'b']) groupAcp.setPreviousTopic(topicId, previous)
  expect(groupAcp.previousTopic(topicId)).toBe('a')
})

test('a stop stays until its run is deleted', () => {
  const runId = addRun()
  expect(store.groupAcp.stopped(runId)).toBe(false)
  // Stopping twice must be harmless, as the mark is written once and then kept.
  for (let times = 0; times < 2; times++) store.groupAcp.stop(runId)
  expect(store.groupAcp.stopped(runId)).toBe(true)
  // The mark is a setting keyed by the run id, not part of the run's row, so this shows that it
  // goes when the group takes its run along.
  store.groups.remove(group.id)
  expect(store.groupAcp.stopped(runId)).toBe(false)
})

test('the work of a turn is that of its cycle in the topic and its threads', () => {
  const { groupAcp } = store
  // One task for each way in: "worked" counts through a run of the cycle, "begun" through its
  // origin row, and "older" has only a run of another cycle.
  const [worked, begun, older] = [assign(), assign(), assign()]
  store.database.run('INSERT INTO group_task_origins (task_id, cycle_id) VALUES (?, ?)', begun.id, cycleId)
  const runs = [addRun(), addRun({ conversationId: worked.threadConversationId, taskId: worked.id })]
  addRun({ cycleId: crypto.randomUUID(), taskId: older.id })
  const plan = (sourceMessageId: string): string =>
    insertRow(store, 'group_workflow_runs', { group_id: group.id, cycle_id: cycleId, status: 'running', source_message_id: sourceMessageId })
  const plans = [plan(say(null)), plan(say(null))]

  const turn = [group.id, group.conversationId, cycleId] as const
  expect(groupAcp.runIds(...turn)).toEqual(runs)
  expect(groupAcp.workflowIds(...turn)).toEqual(plans)
  // Tasks come ordered by id, not by creation, hence the sort.
  expect(groupAcp.tasks(...turn)).toEqual([worked.id, begun.id].toSorted().map((id) => ({ id, botId: member, status: 'open' })))
  // Same group and cycle but another topic, which must find nothing.
  const next = [group.id, store.topics.createGroup(group.id).id, cycleId] as const
  expect([groupAcp.runIds(...next), groupAcp.workflowIds(...next), groupAcp.tasks(...next)]).toEqual([[], [], []])
})

test('a run is complete when its Bot did all of the work alone', () => {
  const { groupAcp } = store
  const userMessageId = store.messages.create({ conversationId: group.conversationId, role: 'user', content: 'x', status: 'done' }).id
  const task = assign()
  const runId = addRun({ userMessageId, taskId: task.id })
  const isComplete = (groupExecution: Message['usage']): boolean => {
    store.database.run('UPDATE runs SET message_id = ? WHERE id = ?', say({ groupExecution }, member), runId)
    return groupAcp.completion(runId)
  }
  store.database.run("UPDATE runs SET status = 'done' WHERE id = ?", runId)
  store.groupTasks.finish(task.id, member, 'done')
  // The task is done, yet no source row ties it to the user message of the run, so a solo receipt
  // alone isn't enough.
  expect(isComplete({ kind: 'solo' })).toBe(false)
  store.groupTasks.bindUserSource(task.id, userMessageId)
  // A missing "completed" counts as completed, since only an explicit false is refused; the last
  // two are not solo.
  const executions: Message['usage'][] = [{ kind: 'solo' }, { kind: 'solo', completed: false }, { kind: 'plan', steps: 1 }, { kind: 'odd' }]
  expect(executions.map(isComplete)).toEqual([true, false, false, false])

  // With a task still set, a null message id equals no source, so the run fails; once the task is
  // cleared too, that check is skipped.
  store.database.run('UPDATE runs SET user_message_id = NULL')
  expect(isComplete({ kind: 'solo' })).toBe(false)
  store.database.run('UPDATE runs SET task_id = NULL')
  expect(isComplete({ kind: 'solo' })).toBe(true)
  store.database.run("UPDATE runs SET status = 'error'")
  expect(groupAcp.completion(runId)).toBe(false)
})

test('only the coordinator concludes a plan, and its last word counts', () => {
  const { groupAcp } = store
  const plan = { group_id: group.id, cycle_id: cycleId, status: 'passed', coordinator_bot_id: lead }
  const workflowRunId = insertRow(store, 'group_workflow_runs', plan)
  const conclude = (conclusion: object, botId = lead): string | undefined => {
    say({ groupPlanConclusion: { workflowRunId, cycleId, outcome: 'completed', ...conclusion } }, botId)
    return groupAcp.planConclusion(group.conversationId, workflowRunId, cycleId)
  }
  // A member's message is filtered out in the query, which gives undefined rather than "unknown".
  expect(conclude({}, member)).toBeUndefined()
  // Each call adds a newer message and the newest decides, so the two unreadable or foreign
  // conclusions give way to "completed" and that to "incomplete".
  expect([conclude({ cycleId: crypto.randomUUID() }), conclude({ outcome: 'odd' }), conclude({}), conclude({ outcome: 'incomplete' })]).toEqual([
    'unknown', 'unknown', 'completed', 'incomplete',
  ])

  expect(groupAcp.planPublished(group.conversationId, workflowRunId)).toBe(false)
  say({ groupPlanDone: { workflowRunId } })
  expect(groupAcp.planPublished(group.conversationId, workflowRunId)).toBe(true)
})
