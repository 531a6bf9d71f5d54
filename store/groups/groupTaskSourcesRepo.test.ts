/*
 * Checks what a task is shown to be doing, which is worked out from its runs and everything that
 * hangs on them. Each test starts with a lead, a member and one task that the lead gave to the
 * member. Rows are then put into a chosen state, often with plain SQL, and the activity is read
 * again through the task. The last test piles up reasons to wait, so that each new one has to
 * outrank those before it.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import type { Run } from '#contract/runs/run.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'

/**
 * One fixed moment serves all rows written by hand, as their times play no part in what is
 * checked.
 */
const at = '2026-01-01T00:00:00.000Z'
let store: Store
let group: Group
let lead: string
let member: string
let task: GroupTask
beforeEach((test) => {
  store = createTestStore(test)
  ;[lead, member] = [createBot(store, 'Lead').id, createBot(store, 'Member').id]
  group = store.groups.create({ name: 'Team', botIds: [lead, member] })
  task = assign()
})

const assign = (): GroupTask =>
  store.groupTasks.create({ groupId: group.id, createdByBotId: lead, assigneeBotId: member, title: 't', instructions: 'i' })
const activity = () => store.groupTasks.get(task.id)?.activity

interface RunState {
  status?: Run['status']
  errorCode?: string
  automatic?: boolean
  usage?: Message['usage']
}

/** A run of the task in a state, with its reply. */
function addRun({ status = 'done', errorCode, automatic = false, usage = null }: RunState = {}): string {
  // The run comes first, since the reply carries its id. The update then points the run back at
  // the reply and forces the status, without going through the steps that a real run takes.
  const conversationId = task.threadConversationId
  const { id: runId } = createRun(store, { botId: member, conversationId, groupId: group.id, taskId: task.id, automatic })
  const message = { conversationId, botId: member, role: 'assistant', content: '', status: 'done', runId, usage } as const
  const { id } = store.messages.create(message)
  store.database.run('UPDATE runs SET status = ?, error_code = ?, message_id = ? WHERE id = ?', status, errorCode ?? null, id, runId)
  return runId
}
/**
 * The 400 characters are more than a stop may show, so the expected reading below is cut to 300.
 */
const fullContext = { executionPause: { observation: 'compaction_no_progress', reads: 'r'.repeat(400) } }

test.each<[string, RunState, object]>([
  ['runs', { status: 'running' }, { state: 'running' }],
  ['waits to run', { status: 'queued' }, { state: 'waiting' }],
  ['was stopped', { status: 'aborted' }, { state: 'paused' }],
  ['failed', { status: 'error', errorCode: 'network' }, { state: 'error', failure: { code: 'network' } }],
  ['failed for an unknown reason', { status: 'error', errorCode: 'odd' }, { state: 'error', failure: { code: 'internal' } }],
  ['read too much', { status: 'error', errorCode: 'context_too_large' }, { state: 'open', stop: { code: 'context_full' } }],
  ['could not go on reading', { usage: fullContext }, { state: 'open', stop: { code: 'context_full', reading: 'r'.repeat(300) } }],
  ['is not finished', { usage: { executionPause: { observation: 'other' } } }, { state: 'open' }],
])('a task %s', (_, run, expected) => {
  const runId = addRun(run)
  const shown = activity()
  expect(shown).toMatchObject(expected)
  // toMatchObject lets extra keys pass, so the keys are compared too. An activity with a stray
  // failure or stop would fail here.
  expect(Object.keys(shown ?? {})).toEqual(Object.keys(expected))
  // The table can't know the run's id, which exists only once the row has been set up.
  if (shown?.failure) expect(shown.failure.runId).toBe(runId)
})

test('a running run counts before a queued one, and that before the newest', () => {
  addRun({ status: 'running' })
  addRun({ status: 'queued' })
  addRun({ status: 'error' })
  expect(activity()).toEqual({ state: 'running' })
  // With the running one done, the queued run still wins over the failed run that was added after
  // it.
  store.database.run("UPDATE runs SET status = 'done' WHERE status = 'running'")
  expect(activity()).toEqual({ state: 'waiting' })
})

test('work that the group started by itself is paused with it', () => {
  addRun({ status: 'error', automatic: true })
  // An automatic run shows its own failure as long as nothing holds the group back.
  expect(activity()?.state).toBe('error')
  store.groups.update(group.id, { paused: true })
  expect(activity()).toEqual({ state: 'paused' })
  store.groups.update(group.id, { paused: false })
  // A cycle that reached its limit holds automatic work just as a paused group does, so the same
  // failed run reads as paused again.
  store.database.run('INSERT INTO group_cycles (group_id, cycle_id, limited) VALUES (?, ?, 1)', group.id, crypto.randomUUID())
  expect(activity()).toEqual({ state: 'paused' })
})

test('a closed task whose context was full shows why it failed, and otherwise nothing', () => {
  addRun({ usage: fullContext })
  // Once the task is closed, the pause in its last reply is no longer looked at, and only the
  // plain open state is left.
  store.groupTasks.finish(task.id, member, 'cancelled')
  expect(activity()).toEqual({ state: 'open' })
  // The same cause shows as a failure here, because a closed task can't be stopped and waiting to
  // go on.
  addRun({ status: 'error', errorCode: 'context_too_large' })
  expect(activity()).toMatchObject({ state: 'error', failure: { code: 'context_too_large' } })
})

test('a full context names the plan\'s step that it blocks', () => {
  addRun({ status: 'error', errorCode: 'context_too_large' })
  const workflowRunId = insertRow(store, 'group_workflow_runs', { group_id: group.id, cycle_id: 'c', status: 'waiting' })
  store.database.run(
    "INSERT INTO group_workflow_steps (workflow_run_id, step_id, task_id, status) VALUES (?, 'write', ?, 'blocked')",
    workflowRunId,
    task.id,
  )
  // The stop comes from the run's error code and not from a recorded pause, so there is no reading
  // beside the step.
  expect(activity()?.stop).toEqual({ code: 'context_full', workflowRunId, stepId: 'write' })
})

test('what a task waits for, from the last to the first that matters', () => {
  const runId = addRun()
  // The execution belongs to the task through the source in its authority JSON. It is still
  // running although the run that started it is done.
  const execution = insertRow(store, 'task_instances', {
    bot_id: member,
    root_run_id: runId,
    parent_run_id: runId,
    status: 'running',
    authority_json: JSON.stringify({ source: { groupId: group.id, taskId: task.id } }),
    created_at: at,
    updated_at: at,
  })
  expect(activity()).toEqual({ state: 'waiting', waitingForChildren: true })

  const given = assign()
  const batch = store.database.get<{ id: string }>('SELECT message_id AS id FROM runs WHERE id = ?', runId)?.id ?? ''
  // The second task is bound to the reply of the first task's run, as if it had been given out
  // there.
  store.database.run("INSERT INTO group_task_sources VALUES (?, 'coordinator', ?, ?, ?)", given.id, batch, group.conversationId, batch)
  // Nothing changes yet: the lead is on record as the giver, but the run was the member's, and the
  // two have to be the same bot.
  expect(activity()).toEqual({ state: 'waiting', waitingForChildren: true })
  store.database.run('UPDATE group_tasks SET created_by_bot_id = ? WHERE id = ?', member, given.id)
  // Open tasks that were given out are reported before background executions, which are still
  // running here.
  expect(activity()).toEqual({ state: 'waiting', waitingForTasks: true })
  expect(store.groupTasks.hasPendingChildren(task.id)).toBe(true)

  store.database.run("UPDATE runs SET status = 'running' WHERE id = ?", runId)
  expect(activity()).toEqual({ state: 'running' })
  // A pending approval outranks the running state, since the run can't go on without the person.
  insertRow(store, 'approvals', { bot_id: member, run_id: runId, created_at: at, expires_at: at })
  expect(activity()).toEqual({ state: 'waiting', waitingForUser: true })

  // The new run is a child of the task's run, which makes its bot the one that is waited for,
  // ahead even of the approval.
  const woken = createRun(store, {
    botId: lead,
    conversationId: group.conversationId,
    groupId: group.id,
    kind: 'wake',
    parentRunId: runId,
    triggerKey: 'tool:1',
  })
  expect(activity()).toEqual({ state: 'waiting', waitingForBotId: lead })
  store.runs.finish(woken.id, 'done', 'stop')
  // With the woken run finished, the approval below it shows again.
  expect(activity()).toEqual({ state: 'waiting', waitingForUser: true })

  // An archived execution no longer counts. The given task is finished as well, so both halves of
  // the pending check come out empty.
  store.database.run('UPDATE task_instances SET archived_at = ? WHERE id = ?', at, execution)
  store.groupTasks.finish(given.id, member, 'done')
  expect(store.groupTasks.hasPendingChildren(task.id)).toBe(false)
})
