/*
 * Checks how a hand-off lives from creation to sign-off, against a new test store for each test.
 * The setup makes a group of two bots and one task, which the first member gives to the second.
 * Each test then writes through the hand-off repository and reads back through it or through the
 * task, so the stored row and the shown view are both covered. Plan steps and decisions are partly
 * written with plain SQL, since here only their rows matter.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Group } from '#contract/groups/group.ts'
import type { HandoffResult, HandoffSpec } from '#contract/groups/handoff.ts'

import type { Store } from '../store.ts'
import { createBot, createTestStore, insertRow } from '../testStore.ts'

const spec: HandoffSpec = {
  workflow: { skillId: crypto.randomUUID(), name: 'Report', version: 1 },
  files: ['report.md'],
  form: 'short',
  condition: null,
  deliverables: [{ id: 'report', path: 'report.md', kind: 'md' }],
  acceptance: [{ id: 'there', check: 'exists', deliverable: 'report' }],
}
const result: HandoffResult = { items: [], artifacts: ['report.md'], durationMs: 5 }

let store: Store
let group: Group
let taskId: string
beforeEach((test) => {
  store = createTestStore(test)
  group = store.groups.create({ name: 'Team', botIds: [createBot(store).id, createBot(store).id] })
  taskId = assign()
})

function assign(): string {
  const [lead, member] = group.members.map(({ botId }) => botId)
  return store.groupTasks.create({ groupId: group.id, createdByBotId: lead ?? '', assigneeBotId: member ?? '', title: 't', instructions: 'i' }).id
}

test('a task shows its hand-off, whose first result stays', () => {
  const { groupHandoffs: handoffs } = store
  // No hand-off exists yet, so this update matches no row and must pass without an error.
  handoffs.confirmByUser(taskId)
  handoffs.create({ taskId, spec, baseFolder: '/x' })
  const view = { workflow: 'Report', files: ['report.md'], form: 'short', condition: null, acceptance: [{ id: 'there', text: null }], returnOf: null }
  expect(store.groupTasks.get(taskId)?.handoff).toEqual({ ...view, state: 'pending', items: [], artifacts: [] })
  // There is a row now but no result. SQLite's json_set on NULL gives NULL, so confirming too
  // early leaves no trace.
  handoffs.confirmByUser(taskId)
  expect(handoffs.get(taskId)?.result).toBeNull()

  handoffs.setResult(taskId, result)
  // The update asks for a row whose result is still null, so this second call changes nothing and
  // report.md stays among the artifacts below.
  handoffs.setResult(taskId, { ...result, artifacts: [] })
  const wakeRunId = crypto.randomUUID()
  handoffs.setState(taskId, 'unmet', wakeRunId)
  // Without a run id the coalesce keeps the one stored just before, which is why byWakeRun still
  // finds the hand-off.
  handoffs.setState(taskId, 'met')
  expect(handoffs.byWakeRun(wakeRunId)).toEqual({ taskId, spec, pipeline: null, baseFolder: '/x', returnOf: null, state: 'met', result, wakeRunId })
  handoffs.confirmByUser(taskId)
  expect(handoffs.view(taskId)).toEqual({ ...view, state: 'met', items: [], artifacts: ['report.md'], userConfirmed: true })
})

test('the person may confirm a delivery by accepting the step of the plan', () => {
  store.groupHandoffs.create({ taskId, spec, baseFolder: null })
  const decision = { groupWorkflowDecision: { state: 'resolved', resolution: 'accept' } }
  const message = { conversationId: group.conversationId, botId: group.coordinatorBotId, role: 'assistant', content: '', status: 'done' } as const
  const { id } = store.messages.create({ ...message, usage: decision })
  const plan = insertRow(store, 'group_workflow_runs', { group_id: group.id, cycle_id: 'c', status: 'running' })
  // The values go in by position: plan, step, task, status and the message that holds the
  // decision.
  store.database.run("INSERT INTO group_workflow_steps VALUES (?, 'a', ?, 'passed', ?)", plan, taskId, id)
  expect(store.groupHandoffs.view(taskId)?.userConfirmed).toBe(true)
  // Acceptance counts only while the step is passed. Once it is blocked, the view drops the key
  // altogether instead of showing false.
  store.database.run("UPDATE group_workflow_steps SET status = 'blocked'")
  expect(store.groupHandoffs.view(taskId)).not.toHaveProperty('userConfirmed')
})

test('every attempt at a step is found, and a task is sent back once', () => {
  const workflowStep = { workflowRunId: crypto.randomUUID(), stepId: 'a' }
  const attempts = [taskId, assign(), assign()]
  for (const id of attempts) store.groupHandoffs.create({ taskId: id, spec: { ...spec, workflowStep }, baseFolder: null })
  const found = (stepId: string, limit?: number): string[] => store.groupHandoffs.forWorkflowStep(workflowStep.workflowRunId, stepId, limit)
  // Attempts made within the same millisecond are ordered by their random task ids, so both sides
  // are sorted before comparing.
  expect(found('a').toSorted()).toEqual(attempts.toSorted())
  // A limit of 0 is raised to 1, so one attempt still comes back.
  expect([found('b'), found('a', 0).length]).toEqual([[], 1])

  // Each call assigns a new task, so the second one can only collide on the task that is sent
  // back.
  const sendBack = (): void => store.groupHandoffs.create({ taskId: assign(), spec, baseFolder: null, returnOf: taskId })
  sendBack()
  expect(sendBack).toThrow('UNIQUE')
})
