/*
 * Checks how members' workspaces are saved, listed, handed over and settled at start-up. Every
 * test gets its own store, a group of three bots and a faked clock that moves on with each save,
 * because the lists are sorted by time of change. Worktrees are separate rows, and a workspace may
 * name one that doesn't exist, which is how the tests tell the stored rows from those that the
 * group shows.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { Group } from '#contract/groups/group.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'
import type { NewMemberWorkspace } from './groupMemberWorkspacesRepo.ts'

let store: Store
let group: Group
let members: string[]
beforeEach((test) => {
  store = createTestStore(test)
  members = ['Ann', 'Bob', 'Cleo'].map((name) => createBot(store, name).id)
  group = store.groups.create({ name: 'Team', botIds: members })
  // Only Date is faked, so real timers keep working. The returned function runs after each test
  // and gives the clock back.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => void vi.useRealTimers()
})

function addWorktree(): string {
  // The helper names Bob as owner and always uses the same path and branch, which the group's view
  // is later expected to show.
  const at = new Date().toISOString()
  return insertRow(store, 'managed_worktrees', {
    bot_id: members[1] ?? '',
    source_path: '/x',
    path: '/tree',
    common_dir: '/x/.git',
    branch: 'task',
    base_head: 'a',
    source_identity_json: '{}',
    state: 'ready',
    request_id: 'r',
    created_at: at,
    updated_at: at,
  })
}

/** Saves a workspace of a later time than all before it. */
function save(fields: Partial<NewMemberWorkspace> = {}): string {
  // Without this second between saves, rows could share a time of change and their order would be
  // left to chance.
  vi.advanceTimersByTime(1000)
  const taskId = fields.taskId ?? crypto.randomUUID()
  store.groupMemberWorkspaces.save({
    sourceConversationId: group.conversationId,
    groupId: group.id,
    botId: members[1] ?? '',
    worktreeId: crypto.randomUUID(),
    integrationPath: '/x',
    workspaceRevision: 1,
    state: 'working',
    errorCode: null,
    runId: null,
    ...fields,
    taskId,
  })
  return taskId
}

test('a workspace keeps what it belongs to, and its group shows it while its worktree exists', () => {
  const worktreeId = addWorktree()
  const taskId = save({ worktreeId, state: 'preparing' })
  // The second save hits the same task id and updates only the columns that may change. The other
  // bot and the execution location are ignored, while the revision goes to 2 and the state to
  // working, the helper's default.
  save({ taskId, worktreeId, executionLocation: 'runner:x', botId: members[2], workspaceRevision: 2 })
  const kept = { botId: members[1], executionLocation: null }
  expect(store.groupMemberWorkspaces.get(taskId)).toMatchObject({ ...kept, workspaceRevision: 2, state: 'working' })
  // This one has a random worktree id without a row behind it, so the join leaves it out of the
  // group's view.
  save()
  expect(store.groups.get(group.id)?.memberWorkspaces).toEqual([
    {
      taskId,
      sourceConversationId: group.conversationId,
      botId: members[1],
      path: '/tree',
      branch: 'task',
      state: 'working',
      errorCode: null,
    },
  ])
})

test('lists hold the workspaces of active members, finished ones last', () => {
  const integrated = save({ state: 'integrated' })
  const [first, second, third] = [save(), save({ state: 'conflict', sourceConversationId: crypto.randomUUID() }), save({ botId: members[2] })]
  const { groupMemberWorkspaces: workspaces } = store
  const ids = (rows: { taskId: string }[]): string[] => rows.map(({ taskId }) => taskId)
  expect(ids(workspaces.list(group.id))).toEqual([third, second, first, integrated])
  expect(ids(workspaces.list(group.id, group.conversationId))).toEqual([third, first, integrated])
  // Open workspaces come oldest first and without the integrated one. A limit of 0 is raised to 1,
  // so the oldest is still returned.
  expect([ids(workspaces.open()), ids(workspaces.open(0))]).toEqual([[first, second, third], [first]])
  expect(ids(workspaces.byIntegrationPath('/x'))).toEqual([integrated, first, second, third])
  // The third workspace is Cleo's, so it leaves the list together with her membership.
  store.groups.removeMember(group.id, members[2] ?? '')
  expect(ids(workspaces.list(group.id))).toEqual([second, first, integrated])
})

test('only a worktree that is being worked in goes over to another task', () => {
  const worktreeId = addWorktree()
  const [from, to] = [save({ worktreeId }), crypto.randomUUID()]
  const { groupMemberWorkspaces: workspaces } = store
  // The worktree has to match as well as the task. A wrong id touches no row and gives false.
  expect(workspaces.rekey(from, to, crypto.randomUUID())).toBe(false)
  expect(workspaces.rekey(from, to, worktreeId)).toBe(true)
  // Saving under the new id finds the moved row and takes it out of working, after which it can't
  // be handed on.
  save({ taskId: to, worktreeId, state: 'awaiting_integration' })
  expect(workspaces.rekey(to, from, worktreeId)).toBe(false)
  // The row itself was given a new key, not copied, so nothing is left under the old one.
  expect(workspaces.get(from)).toBeUndefined()
})

test('start-up settles what was under way', () => {
  const [lead = '', member = ''] = members
  const task = (): string =>
    store.groupTasks.create({ groupId: group.id, assigneeBotId: member, createdByBotId: lead, title: 't', instructions: 'i' }).id
  const run = createRun(store, { botId: member, conversationId: group.conversationId })
  store.runs.finish(run.id, 'done', 'stop')
  const [done, open] = [task(), task()]
  store.groupTasks.finish(done, member, 'done')
  // Both workspaces point to the same finished run, so only the state of their tasks sets them
  // apart.
  for (const taskId of [done, open]) save({ taskId, runId: run.id })
  const [preparing, integrating, conflict] = [save({ state: 'preparing' }), save({ state: 'integrating' }), save({ state: 'conflict' })]
  store.groupMemberWorkspaces.interrupted()
  // Work awaits integration only when its run and its task are both done, so the open task's
  // workspace stays working. Preparing and integrating can't be resumed and become interrupted,
  // while a conflict is left as it was.
  expect([done, open, preparing, integrating, conflict].map((id) => store.groupMemberWorkspaces.get(id)?.state)).toEqual([
    'awaiting_integration', 'working', 'interrupted', 'interrupted', 'conflict',
  ])
})
