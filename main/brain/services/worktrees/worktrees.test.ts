/*
 * Drives the worktree calls through a client, against real Git repositories and a model server
 * whose answers the tests set. One Bot and one topic serve all tests, while the source repository
 * is made anew before each. What earlier tests stored therefore remains, and copies are looked up
 * by id. The last test stops the shared brain and starts another on the same data, so it has to
 * stay last.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'

import type { ManagedWorktree } from '#contract/changes/worktree.ts'
import { databaseFile } from '#store/base/databaseFile.ts'
import { createGroup } from '#store/testStore.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { type Brain, defineService } from '../../brain.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { startTestBrain } from '../../testBrain.ts'

/**
 * Resolved first, because Git answers with real paths and the temporary folder can itself be a
 * symbolic link.
 */
const root = join(realpathSync(tmpdir()), `worktrees-${crypto.randomUUID()}`)
// The file is never made, so the Git settings of whoever runs the tests have no effect on them.
vi.stubEnv('GIT_CONFIG_GLOBAL', join(root, 'nobody'))
vi.stubEnv('HOME', root)

let bot: TestBot
let brain: Brain
let folder: string
let target: { conversationKey: string; topicId: string }
let call: TestBot['brain']['client']['call']
/**
 * The name is given for each command, since there is no global configuration to take it from. It
 * holds for the test's own commits and not for merges that the brain makes.
 */
const gitIn = (cwd: string, ...args: string[]): string =>
  execFileSync('git', ['-C', cwd, '-c', 'user.name=P', '-c', 'user.email=p@example.com', ...args], { stdio: ['ignore', 'pipe', 'pipe'] }).toString()

beforeAll(async () => {
  mkdirSync(root)
  // Catches the brain while it starts, because some tests read or change its store directly, past
  // the client.
  bot = await startTestBot({ services: { test: defineService((made) => (brain = made), { isFirst: true }) } })
  // Taken off its client, the method would lose its this.
  call = bot.brain.client.call.bind(bot.brain.client)
  folder = join(realpathSync(bot.dataDir), 'bots', bot.id, 'home')
  bot.server.answer = () => ['Hello']
  // The first message gives the Bot a topic, which allocate needs. Its text also marks the Bot's
  // own requests in the first test.
  await bot.ask('Hello')
  const [topic] = await call('topics.list', { botId: bot.id })
  target = { conversationKey: `dm:${bot.id}`, topicId: topic!.id }
})
afterAll(async () => {
  await bot[Symbol.asyncDispose]()
  rmSync(root, { recursive: true, force: true })
  vi.unstubAllEnvs()
})
beforeEach(() => {
  // The path stays the same from test to test, but the repository is a new one with a single
  // commit on main.
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  gitIn(folder, 'init', '--initial-branch=main')
  writeFileSync(join(folder, 'a'), 'one\n')
  gitIn(folder, 'add', '.')
  gitIn(folder, 'commit', '-m', 'first')
})

const headOf = (path: string): string => gitIn(path, 'rev-parse', 'HEAD').trim()

/**
 * Makes a copy the way a client does and checks on each use that creation can be repeated but an
 * allocation can't be used again.
 */
async function create(): Promise<ManagedWorktree> {
  const allocation = await call('worktrees.allocate', { target })
  const request = { target, allocationId: allocation!.id, requestId: crypto.randomUUID(), expectedSourceHead: headOf(folder) }
  const made = await call('worktrees.create', request)
  // The same requestId gives back the copy already made, not a second one.
  expect(await call('worktrees.create', request)).toEqual(made)
  // A new requestId asks for a second copy, and for that the allocation is used up.
  await expect(call('worktrees.create', { ...request, requestId: crypto.randomUUID() })).rejects.toThrow('worktree_allocation_stale')
  return made
}

const listed = async (id: string): Promise<ManagedWorktree | undefined> =>
  (await call('worktrees.list', { target })).items.find((each) => each.id === id)

test('a topic works in a copy of its own until that is merged, and the person sees both', async () => {
  const { id, path, version, branch } = await create()
  // From here on the tools of the topic's runs work in the copy, which the checks on both folders
  // below rely on.
  await call('worktrees.bind', { target, id, expectedVersion: version })
  // One step answers one request of the model. The wait stands before the commit, or the task's
  // file might come too late for it.
  const steps = [
    { tool: 'write_file', input: { path: 'written', content: 'new\n' } },
    { tool: 'tool_discover', input: { groups: ['tasks'] } },
    { tool: 'task_spawn', input: { title: 'Part', prompt: 'Write the other part' } },
    { tool: 'task_wait', input: {} },
    { tool: 'run_command', input: { command: 'echo told > commanded; git add -A; git -c user.name=B -c user.email=b@example.com commit -qm work' } },
  ]
  // The task writes to a relative path like its parent, so its file shows whether it was given the
  // same folder.
  const ofTask = [{ tool: 'write_file', input: { path: 'handed on', content: 'new\n' } }]
  // A task knows nothing of what was said before.
  bot.server.answer = (request) => [(JSON.stringify(request.messages).includes('Hello') ? steps : ofTask).shift() ?? lastText(request)]
  // Allows each card as it appears; a tool that needs approval would otherwise hold up the run.
  const answering = bot.brain.client.on('approval.requested', ({ id: cardId }) => void call('approvals.resolve', { id: cardId, decision: 'allow', remember: false }))
  // Listens before the question is asked, so that the event can't pass unnoticed.
  const done = bot.brain.next('chat.done', ({ conversationId }) => conversationId === target.topicId)
  await Promise.all([bot.ask('Work'), done])
  answering()
  // One commit holds a file from the Bot's tool, one from its command and one from the task: all
  // three worked in the copy.
  expect(gitIn(path, 'show', '--format=%s', '--name-only').trim()).toBe('work\n\ncommanded\nhanded on\nwritten')
  expect(gitIn(folder, 'status', '--porcelain')).toBe('')

  // An uncommitted change in a tracked file, which is to show up as not clean and to refuse the
  // merge further down.
  writeFileSync(join(path, 'a'), 'two\n')
  const status = await call('changes.status', { ...target, rootId: id })
  expect([status.root, status.files.map((file) => file.path)]).toEqual([expect.objectContaining({ id, path }), ['a']])
  const { items } = await call('worktrees.views', { target })
  expect(items).toMatchObject([
    { path: folder, isMain: true, capabilities: { view: true, integrate: false, remove: false } },
    { rootId: id, path, branch, managed: { id }, capabilities: { view: true, integrate: true, remove: true } },
  ])
  // The id that the list gives to the plain folder has to open that same folder again.
  expect((await call('changes.status', { ...target, rootId: items[0]!.rootId })).root).toMatchObject({ id: items[0]!.rootId, path: folder })

  const seen = (await listed(id))!
  expect(seen).toMatchObject({ clean: false, sourceClean: true, head: headOf(path), sourceHead: headOf(folder) })
  // Taken from the list as a client would; the heads stay valid below, since only uncommitted
  // files change.
  const merge = { target, id, expectedVersion: seen.version, expectedTargetHead: seen.sourceHead!, expectedWorktreeHead: seen.head! }
  await expect(call('worktrees.integrate', { ...merge, requestId: crypto.randomUUID() })).rejects.toThrow('worktree_dirty')
  gitIn(path, 'checkout', 'a')
  // The copy is clean again, so only the wrong version can refuse now. Nothing may be written by
  // that, as the next call succeeds with seen.version.
  await expect(call('worktrees.integrate', { ...merge, expectedVersion: seen.version + 1, requestId: crypto.randomUUID() })).rejects.toThrow('worktree_stale')
  expect(await call('worktrees.integrate', { ...merge, requestId: crypto.randomUUID() })).toMatchObject({ state: 'removed' })
  // The merge put all commits into main, so the branch goes together with the folder.
  expect([readFileSync(join(folder, 'written'), 'utf8'), existsSync(path), gitIn(folder, 'branch')]).toEqual(['new\n', false, '* main\n'])
  // Asked without a rootId, the topic's folder is the source again: clearing the copy ended the
  // binding.
  expect((await call('changes.status', target)).root.path).toBe(folder)
})

test('a working copy is reviewed for the person with all that was committed in it, and its Bot is not woken for that', async () => {
  const { id, path } = await create()
  // Nothing differs from the source yet, so a review has nothing to look at.
  await expect(call('worktrees.review', { target, rootId: id })).rejects.toThrow()
  writeFileSync(join(path, 'a.js'), 'a\n1/0\n')
  gitIn(path, 'add', '.')
  gitIn(path, 'commit', '-m', 'work')
  // Kept to show that the review leaves no trace in the Bot's own conversation.
  const before = await call('chat.history', { botId: bot.id })
  const asked: string[] = []
  const finding = { tool: 'review_finding', input: { path: 'a.js', line: 2, severity: 'bug', message: 'Divides by zero' } }
  bot.server.answer = (request) => {
    asked.push(JSON.stringify(request.messages))
    // The first request is answered with the finding, the next with closing words that end the
    // review.
    return [asked.length === 1 ? finding : 'One fault']
  }
  expect(await call('worktrees.review', { target, rootId: id })).toMatchObject({ botId: bot.id, conversationId: target.topicId, rootId: id, path })
  const reviews = () => call('reviewExecutions.list', { botId: bot.id, conversationId: target.topicId, rootId: id })
  await vi.waitFor(async () => expect((await reviews()).items).toMatchObject([{ status: 'done', findingsCount: 1, coverage: { capturedFiles: 1, complete: true } }]), { timeout: 30_000 })
  expect(asked[0]).toContain('+1/0')
  const [review] = (await reviews()).items
  expect(await call('reviewExecutions.findings', { botId: bot.id, conversationId: target.topicId, id: review!.id })).toMatchObject({ freshness: 'current', findings: [{ path: 'a.js', line: 2 }] })
  expect(await call('chat.history', { botId: bot.id })).toEqual(before)
  // Two requests are the whole review. A third would mean that the Bot had been asked as well.
  expect(asked).toHaveLength(2)
})

test('a conflict leaves the folder as it was, and commits that are nowhere else outlive their copy', async () => {
  const { id, path, branch } = await create()
  // Both sides replace the only line of the same file, which Git can't merge by itself.
  for (const [place, text] of [[path, 'theirs\n'], [folder, 'ours\n']] as const) {
    writeFileSync(join(place, 'a'), text)
    gitIn(place, 'commit', '-qam', 'changed')
  }
  const seen = (await listed(id))!
  const merge = { target, id, requestId: crypto.randomUUID(), expectedVersion: seen.version, expectedTargetHead: seen.sourceHead!, expectedWorktreeHead: seen.head! }
  expect(await call('worktrees.integrate', merge)).toMatchObject({ state: 'conflict' })
  // No conflict markers and no merge under way are left behind in the source.
  expect([gitIn(folder, 'status', '--porcelain'), readFileSync(join(folder, 'a'), 'utf8')]).toEqual(['', 'ours\n'])
  // A removal takes only a ready copy, and recover leads there from the conflict with a new
  // version.
  const { version } = await call('worktrees.recover', { target, id })
  expect(await call('worktrees.remove', { target, id, requestId: crypto.randomUUID(), expectedVersion: version })).toMatchObject({ state: 'removed' })
  expect(existsSync(path)).toBe(false)
  // The copy's commit was never merged, so its branch still has to be found in the source
  // repository.
  expect(gitIn(folder, 'log', '-1', '--format=%s', branch)).toBe('changed\n')
})

test('a copy whose removal failed can be settled without a restart', async () => {
  const { id, version } = await create()
  const remove = (expectedVersion: number) => call('worktrees.remove', { target, id, requestId: crypto.randomUUID(), expectedVersion })
  // The intent is written after the state has become removing, so this failure strikes between the
  // two. It happens once, and the later removal goes through.
  vi.spyOn(brain.store.managedWorktrees, 'intent').mockImplementationOnce(() => {
    throw new Error('The disk is full')
  })
  await expect(remove(version)).rejects.toThrow()
  // The failed call itself marked the record; no new start was needed for that.
  expect(await listed(id)).toMatchObject({ state: 'interrupted' })
  const settled = await call('worktrees.recover', { target, id })
  expect(await remove(settled.version)).toMatchObject({ state: 'removed' })
})

test("the copy of a group's task belongs to the task, and takes along what that left uncommitted", async () => {
  const { id, path } = await create()
  const { groupId, topicId } = createGroup(brain.store, [brain.store.bots.get(bot.id)!])
  const taskId = crypto.randomUUID()
  // Saving this hands the copy to the task, with the source folder as the place to merge into.
  brain.store.groupMemberWorkspaces.save({
    taskId, groupId, sourceConversationId: topicId, botId: bot.id, worktreeId: id, integrationPath: folder, workspaceRevision: 0,
    state: 'awaiting_integration', errorCode: null, runId: null,
  })
  // Left uncommitted on purpose: it refuses the removal but goes along with the merge.
  writeFileSync(join(path, 'left'), 'new\n')
  const head = headOf(path)
  const { version } = brain.store.managedWorktrees.get(id)!
  const request = { requestId: crypto.randomUUID(), expectedVersion: version, expectedTargetHead: headOf(folder), expectedWorktreeHead: head }
  // The conversation made the copy, yet can't decide about it while it belongs to a task.
  await expect(call('worktrees.integrate', { target, id, ...request })).rejects.toThrow('worktree_stale')
  // This refusal comes before an intent is noted, so the same requestId can still serve the merge
  // below.
  await expect(call('groups.tasks.worktree.remove', { groupId, taskId, requestId: request.requestId, expectedVersion: version })).rejects.toThrow('worktree_dirty')
  expect(await call('groups.tasks.worktree.integrate', { groupId, taskId, ...request })).toMatchObject({ state: 'removed' })
  expect([readFileSync(join(folder, 'left'), 'utf8'), brain.store.groupMemberWorkspaces.get(taskId)?.state]).toEqual(['new\n', 'integrated'])
})

test('what a crash cut short is told and can be settled', async () => {
  const { id, path } = await create()
  const other = await create()
  // The states are changed while no brain runs, so that the next one meets them at its start.
  await bot.brain.stop()
  const database = new DatabaseSync(databaseFile(bot.dataDir))
  // Sets by hand the states that stand in the store while a merge or a removal is under way.
  database.prepare("UPDATE managed_worktrees SET state = 'integrating' WHERE id = ?").run(id)
  database.prepare("UPDATE managed_worktrees SET state = 'removing' WHERE id = ?").run(other.id)
  database.close()
  // One copy has lost its folder and the other keeps it, which leads recover down its two
  // different ways.
  rmSync(other.path, { recursive: true })
  // An uncommitted change that recover must not reset, since this copy was complete before it was
  // cut short.
  writeFileSync(join(path, 'a'), 'theirs\n')

  const restarted = await startTestBrain(bot.dataDir)
  try {
    // Asks again until the new brain answers with both copies marked as recoverable.
    const views = await vi.waitFor(async () => {
      const { items } = await restarted.client.call('worktrees.views', { target })
      expect(items.filter(({ capabilities }) => capabilities.recover)).toHaveLength(2)
      return items
    }, { timeout: 30_000 })
    expect(views.find(({ rootId }) => rootId === id)).toMatchObject({ managed: { state: 'interrupted' }, capabilities: { integrate: false } })
    expect(await restarted.client.call('worktrees.recover', { target, id })).toMatchObject({ state: 'ready' })
    expect(readFileSync(join(path, 'a'), 'utf8')).toBe('theirs\n')
    // With no folder left there is nothing to make ready, so settling ends in removal.
    expect(await restarted.client.call('worktrees.recover', { target, id: other.id })).toMatchObject({ state: 'removed' })
  } finally {
    // Runs after a failed check too, or the second brain would go on working on the shared data.
    await restarted.stop()
  }
})
