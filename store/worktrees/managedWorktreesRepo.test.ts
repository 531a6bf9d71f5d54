/*
 * Tests the repository of managed worktrees against a fresh store for each test, with a clock that
 * moves only when told to. The helpers build on each other: a worktree is created with an
 * allocation made for it, and may then be handed to a group's task, which changes the scopes that
 * list it. The tests cover the use of allocations, version checks, listing by scope, bindings and
 * the record of Git operations.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createTestStore } from '../testStore.ts'
import type { NewWorktree } from './worktreeRow.ts'

const botId = crypto.randomUUID()
/**
 * Has the 40 hexadecimal digits of a full SHA-1 commit id; a branch name in its place is refused
 * below.
 */
const commit = 'a'.repeat(40)
const folder = (path: string) => ({ path, device: '1', inode: '2' })
const identity = { root: folder('/wt'), git: folder('/wt/.git'), common: folder('/repo/.git') }

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
  // Only `Date` is faked, so real timers go on working. Rows made in one test share a timestamp,
  // so the order expected of lists must come from the order of insertion.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Vitest calls the returned function after the test, which gives the real clock back.
  return () => void vi.useRealTimers()
})

/**
 * The clock stands still, so this is exactly 1000 ms ahead until a test advances it.
 */
const soon = (): string => new Date(Date.now() + 1000).toISOString()

function allocate(): string {
  const id = crypto.randomUUID()
  store.managedWorktrees.allocate({ id, botId, scopeKey: 'scope', parentPath: '/home/wt', identity: folder('/home/wt'), expiresAt: soon() })
  return id
}

/**
 * The path contains the new id, so several worktrees don't collide. Given fields are spread last
 * and win over the defaults.
 */
function worktree(fields: Partial<NewWorktree> = {}): NewWorktree {
  const id = crypto.randomUUID()
  const at = new Date().toISOString()
  return {
    id,
    botId,
    sourcePath: '/repo',
    path: `/home/wt/${id}`,
    commonDir: '/repo/.git',
    branch: 'work',
    baseHead: commit,
    head: null,
    sourceIdentity: folder('/repo'),
    identity: null,
    state: 'ready',
    version: 1,
    requestId: crypto.randomUUID(),
    createdAt: at,
    updatedAt: at,
    ...fields,
  }
}

/**
 * Takes a fresh allocation each time, since one can be used only once.
 */
function create(fields?: Partial<NewWorktree>): NewWorktree {
  const created = worktree(fields)
  store.managedWorktrees.create(created, allocate())
  return created
}

/** Makes the worktree that of a group's task. */
function give({ id }: NewWorktree, groupId: string, sourceConversationId: string): string {
  const taskId = crypto.randomUUID()
  // This row is what makes the worktree task-owned: it leaves the Bot's own list and shows up for
  // the group's topic instead.
  store.groupMemberWorkspaces.save({
    taskId,
    sourceConversationId,
    groupId,
    botId,
    worktreeId: id,
    integrationPath: '/repo',
    workspaceRevision: 0,
    state: 'working',
    errorCode: null,
    runId: null,
  })
  return taskId
}

test('an allocation makes one worktree, and none once it has expired', () => {
  const { managedWorktrees } = store
  const allocationId = allocate()
  const first = worktree()
  managedWorktrees.create(first, allocationId)
  expect(managedWorktrees.get(first.id)).toEqual({ ...first, bindingRequired: true })
  expect(managedWorktrees.request(first.requestId)?.id).toBe(first.id)
  expect(managedWorktrees.byPath(first.path)?.id).toBe(first.id)

  const expired = allocate()
  // Now equals `expiresAt`, and the query asks for a later one, so the allocation has expired at
  // this very instant.
  vi.advanceTimersByTime(1000)
  // A used, an expired and an unknown allocation all fail with the same error.
  for (const stale of [allocationId, expired, crypto.randomUUID()]) {
    expect(() => managedWorktrees.create(worktree(), stale)).toThrow('worktree_allocation_stale')
  }
  // The three failed creations left no row behind.
  expect(managedWorktrees.count('/repo/.git')).toBe(1)

  // The identity can still be replaced after the allocation has been used.
  managedWorktrees.setAllocationIdentity(allocationId, folder('/prepared'))
  expect(managedWorktrees.allocationForTree(first.id)).toMatchObject({ id: allocationId, consumedBy: first.id, identity: folder('/prepared') })
  expect(managedWorktrees.allocation(expired)?.consumedBy).toBeNull()
})

test('a change counts only for the version that it was decided on', () => {
  const { managedWorktrees } = store
  const { id } = create({ state: 'creating' })
  const change = { state: 'ready', head: commit, identity } as const
  expect(managedWorktrees.update(id, 1, change)).toMatchObject({ ...change, version: 2 })
  // The row is at version 2 by now, so a change decided on version 1 finds nothing to update.
  expect(() => managedWorktrees.update(id, 1, { ...change, state: 'removed' })).toThrow('worktree_stale')
  // The version is right but the head isn't a commit id. The error undoes the whole change, so the
  // row is still at version 2 below.
  expect(() => managedWorktrees.update(id, 2, { ...change, head: 'main' })).toThrow()
  expect(managedWorktrees.get(id)).toMatchObject({ ...change, version: 2 })
})

test('each scope lists what belongs to it', () => {
  const { managedWorktrees } = store
  const groupId = createGroup(store, [createBot(store)]).groupId
  const topicId = crypto.randomUUID()
  // The array is in order of creation. The gap skips the worktree of `/other`, and the last one,
  // of another Bot, gets no name; neither may turn up in the lists for `/repo`.
  const [oldest, removed, newest, ofTask, , conflicting] = [
    create(),
    create({ state: 'removed' }),
    create(),
    create(),
    create({ sourcePath: '/other' }),
    create({ state: 'conflict' }),
    create({ botId: crypto.randomUUID() }),
  ] as const
  const taskId = give(ofTask, groupId, topicId)
  const ids = (worktrees: { id: string }[]): string[] => worktrees.map(({ id }) => id)

  // A limit of 2 gives three rows, the third telling that more follow. The task's worktree is left
  // out, while the removed one is still listed.
  expect(ids(managedWorktrees.list(botId, '/repo', 2))).toEqual([conflicting.id, newest.id, removed.id])
  expect(ids(managedWorktrees.list(botId, '/repo', 2, removed.id))).toEqual([oldest.id])
  expect(managedWorktrees.list(botId, '/repo', 2, oldest.id)).toEqual([])
  // An unknown cursor gives an empty page, not the first one.
  expect(managedWorktrees.list(botId, '/repo', 2, crypto.randomUUID())).toEqual([])

  const own = { botId, sourcePath: '/repo' }
  // Only ready worktrees can be viewed, so the conflicting and removed ones are missing. The
  // selected one comes first although it is the oldest.
  expect(ids(managedWorktrees.views(own, oldest.id))).toEqual([oldest.id, newest.id])
  expect(ids(managedWorktrees.views({ ...own, groupId, topicId }))).toEqual([ofTask.id, newest.id, oldest.id])
  // Another topic of the same group doesn't get the task's worktree.
  expect(ids(managedWorktrees.views({ ...own, groupId, topicId: crypto.randomUUID() }))).toEqual([newest.id, oldest.id])

  const listed = managedWorktrees.listForScope({ ...own, groupId, topicId }, 10)
  expect(ids(listed)).toEqual([conflicting.id, ofTask.id, newest.id, oldest.id])
  expect(listed[1]).toMatchObject({ taskId, integrationPath: '/repo' })
  // Without a task the fields are absent, not null.
  expect(listed[2]).not.toHaveProperty('taskId')
  // A limit of 1 gives two rows, and without a group the task's worktree is skipped.
  expect(ids(managedWorktrees.listForScope(own, 1, conflicting.id))).toEqual([newest.id, oldest.id])

  expect(managedWorktrees.taskOwned(ofTask.id)).toBe(true)
  expect(managedWorktrees.taskOwned(newest.id)).toBe(false)
  const project = managedWorktrees.project('/repo/.git')
  // Both count by the common folder, whatever the Bot or source path: six of the seven, without
  // the removed one.
  expect(project).toHaveLength(managedWorktrees.count('/repo/.git'))
  expect(project.find(({ id }) => id === ofTask.id)).toMatchObject({ groupId, sourceConversationId: topicId })
})

test('a scope works in one worktree at a time', () => {
  const { managedWorktrees } = store
  const [first, second] = [create(), create()]
  managedWorktrees.bind('topic', botId, first.id, identity)
  // The second binding replaces the first, because a scope key has only one row.
  managedWorktrees.bind('topic', botId, second.id, identity)
  expect([managedWorktrees.bindings(first.id), managedWorktrees.bindings(second.id)]).toEqual([[], ['topic']])
  expect(managedWorktrees.bound('topic')?.id).toBe(second.id)
  managedWorktrees.bindAlike('task', 'topic')
  // The source scope is bound to nothing, so nothing is copied and no error is thrown.
  managedWorktrees.bindAlike('other task', 'other topic')
  // Sorted here because the query promises no order.
  expect(managedWorktrees.bindings(second.id).sort()).toEqual(['task', 'topic'])
  managedWorktrees.unbind('task')
  managedWorktrees.unbind('topic')
  expect(managedWorktrees.bindings(second.id)).toEqual([])
  expect(managedWorktrees.bound('topic')).toBeUndefined()
})

test('a Git operation that was cut off keeps its intent', () => {
  const { managedWorktrees } = store
  const [cut, settled] = [crypto.randomUUID(), crypto.randomUUID()]
  const { id: worktreeId } = create()
  for (const id of [cut, settled]) managedWorktrees.intent(id, worktreeId, 'integrate', { head: commit })
  managedWorktrees.settle(settled, 'done')
  const expected = JSON.stringify({ head: commit })
  // `observed` is null as long as nothing was settled.
  expect(managedWorktrees.operation(cut)).toEqual({ worktreeId, kind: 'integrate', state: 'intent', expected, observed: null })
  // Settling without a result stores the JSON text `null`, which tells it apart from an operation
  // that was never settled.
  expect(managedWorktrees.operation(settled)).toMatchObject({ state: 'done', observed: 'null' })
})
