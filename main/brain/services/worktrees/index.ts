/*
 * Gives a conversation a Git working copy and sees it through: a place is allocated, the copy is
 * created there, the conversation is bound to it, and a merge or a removal ends it. Calls first
 * resolve their target to a repository, and those that run Git commands to change it do so inside
 * #alone. The record moves to creating, integrating or removing before Git acts, and store updates
 * hand over the version they build on. Work that fails halfway leaves the record interrupted, from
 * which recover brings it to ready or removed.
 */
import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'

import type { ChangesTarget } from '#contract/changes/target.ts'
import type { ManagedWorktree, WorktreeAllocation } from '#contract/changes/worktree.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { removeFolder } from '#platform/files/removeFolder.ts'
import { commitFiles, namedBy } from '#platform/git/commitFiles.ts'
import { findRepository, git, type GitOptions, type Repository } from '#platform/git/git.ts'
import { operationIn, readHead } from '#platform/git/head.ts'
import { isSelfContained } from '#platform/git/layout.ts'
import { gitStatus } from '#platform/git/status.ts'
import { addWorkTree, listWorkTrees, removeWorkTree } from '#platform/git/workTrees.ts'
import type { StoredMemberWorkspace } from '#store/groups/groupMemberWorkspacesRepo.ts'
import type { WorktreeScope } from '#store/worktrees/managedWorktreesRepo.ts'
import type { StoredWorktree } from '#store/worktrees/worktreeRow.ts'

import { logFault } from '../../../log/fault.ts'
import { type Brain, defineService } from '../../brain.ts'
import { uncommittedFiles } from '../changes/changedFiles.ts'
import { readIdentity } from '../changes/history.ts'
import { services as changesOf } from '../changes/index.ts'
import { services as commandsOf } from '../commands/index.ts'
import { services as workplaceOf } from '../workplace/index.ts'
import { identityOf, isSame, worktreeIdentity } from './identity.ts'
import { openPlace, type WorktreePlace } from './place.ts'
import { refuseWorktree as refuse, withReason } from './refuse.ts'
import { isChanged, MAX_OF_REPOSITORY, shown } from './views.ts'

/**
 * Ten minutes: an allocation made at 12:00 carries 12:10 as its expiry.
 */
const ALLOCATION_MS = 10 * 60_000
/** Below it people make no branches of their own. */
const BRANCHES = 'veskbot/'
/** Names a merge where Git knows nobody. */
const NOBODY = { name: 'Vesk Bot', email: 'veskbot@localhost' }

/**
 * Identity is null from creation until #ready has found the copy on the disk, so it also tells
 * whether the copy was ever complete.
 */
export type ReadyWorktree = StoredWorktree & { readonly identity: NonNullable<StoredWorktree['identity']> }

/** Where a working copy's changes go, and who decides about it. */
interface Owner {
  /**
   * The repository that is merged into. Its common folder is also what the number of copies is
   * counted by.
   */
  readonly repository: Repository
  /** Nothing for the task of a group. */
  readonly scope?: WorktreeScope
  /**
   * Set for integrateTask and removeTask. With it #own goes by the task's worktreeId instead of
   * the scope, and #integrate accepts uncommitted files.
   */
  readonly task?: StoredMemberWorkspace
}
type SourcePlace = WorktreePlace & Owner
/**
 * A requestId already noted for the same copy is answered with the record as it stands, and
 * nothing is done twice. The expectedVersion is the one the caller saw, so a decision made on an
 * older view is refused.
 */
interface Decision {
  readonly requestId: string
  readonly expectedVersion: number
}
/**
 * The two heads pin down the commits that the decision was made on. A commit added on either side
 * since then ends in worktree_stale.
 */
interface Integration extends Decision {
  readonly expectedTargetHead: string
  readonly expectedWorktreeHead: string
}

/**
 * Working copies of a repository in which Bots work apart from the person. Whatever becomes of one is written down before
 * Git begins, so that after a crash it can be settled by what lies on the disk.
 */
class Worktrees {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
    // This instance has begun nothing yet, so whatever is unsettled was left by an earlier one.
    // Only the record changes here; folders and branches wait for recover.
    for (const record of brain.store.managedWorktrees.unsettled()) this.#interrupt(record)
  }

  /** Nothing where no copy can be made. */
  async allocate(target: ChangesTarget): Promise<WorktreeAllocation | null> {
    const place = await openPlace(this.#brain, target)
    if (!place?.repository || place.topicId === undefined) return null
    const { managedWorktrees } = this.#brain.store
    // Copies are counted by the common folder, whichever conversation asks, and at 100 there is no
    // further allocation.
    if (!(await isWhole(place.repository, place.folder)) || managedWorktrees.count(place.repository.commonFolder) >= MAX_OF_REPOSITORY) return null
    const parentPath = join(this.#brain.dataDir, 'bots', place.botId, '.veskbot', 'wt')
    await mkdir(parentPath, { recursive: true, mode: 0o700 })
    const allocation = { id: randomUUID(), parentPath, expiresAt: new Date(Date.now() + ALLOCATION_MS).toISOString() }
    // The parent folder's identity is kept with the allocation, so that create can tell whether
    // the folder at that path is still this one.
    managedWorktrees.allocate({ ...allocation, botId: place.botId, scopeKey: place.topicId, identity: await identityOf(parentPath) })
    return allocation
  }

  async create(target: ChangesTarget, { allocationId, requestId, expectedSourceHead }: { allocationId: string; requestId: string; expectedSourceHead: string }): Promise<ManagedWorktree> {
    const { managedWorktrees } = this.#brain.store
    const place = await this.#open(target)
    // Looked up before the allocation, which the first call has used up. The other way round, a
    // repeated request would be refused as worktree_allocation_stale.
    const made = managedWorktrees.request(requestId)
    if (made) return shown(made)
    const allocation = managedWorktrees.allocation(allocationId)
    // An allocation serves only the topic that it was made for, and only while its parent folder
    // has the same path, device and inode.
    if (!allocation || allocation.scopeKey !== place.topicId || !isSame(allocation.identity, await identityOf(allocation.parentPath))) return refuse('worktree_allocation_stale')
    const id = randomUUID()
    // The id is drawn before its record exists. If work fails before the record is written,
    // #change finds nothing under this id to interrupt.
    return this.#change(place, id, async (options) => {
      // Compared while the repository is held, since a commit may have come after the caller read
      // the head.
      if ((await readHead(options)).commit !== expectedSourceHead) refuse('worktree_stale')
      const at = new Date().toISOString()
      // The folder takes the whole id and the branch its first eight characters: 3f2a9c1e-… gives
      // the branch veskbot/3f2a9c1e.
      const record = {
        id, botId: place.botId, sourcePath: place.folder, path: join(allocation.parentPath, id), branch: `${BRANCHES}${id.slice(0, 8)}`, requestId,
        commonDir: place.repository.commonFolder, baseHead: expectedSourceHead, head: null, sourceIdentity: await identityOf(place.repository.folder),
        identity: null, state: 'creating' as const, version: 1, createdAt: at, updatedAt: at,
      }
      withReason(() => managedWorktrees.create(record, allocationId))
      try {
        await addWorkTree(place.repository, record.path, { commit: expectedSourceHead, branch: record.branch, signal: options.signal })
        return shown(await this.#ready(record.id))
      } catch (error) {
        logFault(this.#brain, { module: 'worktrees', event: 'worktree_not_made' }, error)
        // What was half made is taken away and the record ends as removed. Should that fail as
        // well, its error passes on to #change, which interrupts a record that is still unsettled.
        await this.#clear(place, this.#stored(id), options)
        return refuse('worktree_unavailable')
      }
    })
  }

  /** From now on the conversation's runs work in the copy, until it is merged or removed. */
  async bind(target: ChangesTarget, id: string, expectedVersion: number): Promise<void> {
    const place = await this.#open(target)
    const record = await this.#own(place, id)
    if (record.state !== 'ready' || record.version !== expectedVersion || !record.identity || place.topicId === undefined) return refuse('worktree_stale')
    if (await workplaceOf(this.#brain).isBusy(place.repository.folder)) refuse('changes_busy')
    this.#brain.store.managedWorktrees.bind(place.topicId, place.botId, id, record.identity)
    this.#tellFolder(place.topicId)
  }

  /** A copy in which nothing is under way, and the conversation that it belongs to. */
  async ready(target: ChangesTarget, id: string): Promise<{ worktree: ReadyWorktree; topicId: string }> {
    const place = await this.#open(target)
    const worktree = await this.#own(place, id)
    const { state, identity } = worktree
    if (state !== 'ready' || !identity || place.topicId === undefined) return refuse('worktree_stale')
    return { worktree: { ...worktree, identity }, topicId: place.topicId }
  }

  /** Merges what was committed in the copy into the folder that it was made from, and removes it. A conflict leaves the folder as it was. */
  async integrate(target: ChangesTarget, id: string, request: Integration): Promise<ManagedWorktree> {
    return this.#integrate(await this.#open(target), id, request)
  }

  /** Its copy goes the same way, with what the task left uncommitted. */
  async integrateTask(groupId: string, taskId: string, request: Integration): Promise<ManagedWorktree> {
    const { task, ...owner } = await this.#openTask(groupId, taskId)
    const merged = await this.#integrate({ ...owner, task }, task.worktreeId, request)
    // A refused merge throws before this, and the task keeps the state that it had.
    this.#settleTask(task, merged.state === 'conflict' ? 'conflict' : 'integrated')
    return merged
  }

  /**
   * Uncommitted files refuse this removal as they do any other; only integrateTask takes them
   * along.
   */
  async removeTask(groupId: string, taskId: string, request: Decision): Promise<ManagedWorktree> {
    const { task, ...owner } = await this.#openTask(groupId, taskId)
    const removed = await this.#remove({ ...owner, task }, task.worktreeId, request)
    this.#settleTask(task, 'removed')
    return removed
  }

  async #integrate(place: Owner, id: string, { requestId, expectedVersion, expectedTargetHead, expectedWorktreeHead }: Integration): Promise<ManagedWorktree> {
    const { managedWorktrees } = this.#brain.store
    // A repeated request must be answered before #idle, which would refuse it because the copy is
    // no longer ready after the first one.
    if (managedWorktrees.operation(requestId)?.worktreeId === id) return shown(this.#stored(id))
    return this.#change(place, id, async (options) => {
      const record = await this.#idle(place, id)
      const [source, copy] = await Promise.all([gitStatus(options), gitStatus({ ...options, cwd: record.path })])
      if (source.head !== expectedTargetHead || copy.head !== expectedWorktreeHead) refuse('worktree_stale')
      // The source may have neither changed files nor a Git operation under way, because a failed
      // merge is undone with an abort that has to lead back to exactly this state.
      const [isDirty, left] = [isChanged(source) || (await operationIn(place.repository)) !== undefined, uncommittedFiles(copy.files, undefined)]
      if (isDirty || (left.length > 0 && !place.task)) refuse('worktree_dirty')
      const author = (await readIdentity(options)) ?? NOBODY
      // From here on the valid version is that of working. Handing over expectedVersion again in
      // the conflict branch would name a version that this update has replaced.
      const working = withReason(() => managedWorktrees.update(id, expectedVersion, { head: expectedWorktreeHead, identity: record.identity, state: 'integrating' }))
      managedWorktrees.intent(requestId, id, 'integrate', { expectedTargetHead, expectedWorktreeHead })
      const rest = { paths: left.map(({ path }) => path), message: `Finish ${record.branch}`, head: expectedWorktreeHead, author }
      // What a task left uncommitted first becomes a commit in the copy, and head is then that
      // commit. With nothing left, or no commit made, head stays expectedWorktreeHead.
      const head = (left.length > 0 ? await commitFiles(rest, { ...options, cwd: record.path }) : undefined) ?? expectedWorktreeHead
      // Merges the commit and not the branch name, so that a commit landing on the branch in the
      // meantime isn't taken in unseen.
      const { exitCode } = await git(['merge', '--quiet', '--no-edit', '-m', `Merge ${record.branch}`, head], { ...options, env: namedBy(author) })
      // Any exit code but 0 is treated as a conflict. The source goes back to its head, while the
      // copy and its branch stay for another attempt.
      if (exitCode !== 0) {
        await git(['merge', '--abort'], options)
        managedWorktrees.settle(requestId, 'failed', { head: expectedTargetHead })
        // The stored head is the commit that would not merge; recover compares it with MERGE_HEAD.
        return shown(managedWorktrees.update(id, working.version, { head, identity: record.identity, state: 'conflict' }))
      }
      // Settled before the clean-up, so that a folder that can't be deleted is reported as
      // worktree_integrated_cleanup_pending and the merge still counts as done.
      managedWorktrees.settle(requestId, 'done', { head: (await readHead(options)).commit })
      try {
        return shown(await this.#clear(place, working, options))
      } catch (error) {
        logFault(this.#brain, { module: 'worktrees', event: 'worktree_not_removed' }, error)
        return refuse('worktree_integrated_cleanup_pending')
      }
    })
  }

  /** Its branch stays when it holds commits that are nowhere else. */
  async remove(target: ChangesTarget, id: string, request: Decision): Promise<ManagedWorktree> {
    return this.#remove(await this.#open(target), id, request)
  }

  async #remove(place: Owner, id: string, { requestId, expectedVersion }: Decision): Promise<ManagedWorktree> {
    const { managedWorktrees } = this.#brain.store
    if (managedWorktrees.operation(requestId)?.worktreeId === id) return shown(this.#stored(id))
    return this.#change(place, id, async (options) => {
      const { path, identity } = await this.#idle(place, id)
      const status = await gitStatus({ ...options, cwd: path })
      // Only uncommitted files stop a removal. Commits don't, because #clear keeps the branch
      // while it alone holds them.
      if (isChanged(status)) refuse('worktree_dirty')
      const { head } = status
      const working = withReason(() => managedWorktrees.update(id, expectedVersion, { state: 'removing', head: head ?? null, identity }))
      managedWorktrees.intent(requestId, id, 'remove', { head })
      // The operation is settled only once the copy is gone. If #clear throws, it stays open and
      // #change interrupts the record.
      const removed = await this.#clear(place, working, options)
      managedWorktrees.settle(requestId, 'done')
      return shown(removed)
    })
  }

  /** Settles what was cut short, by what lies on the disk. */
  async recover(target: ChangesTarget, id: string): Promise<ManagedWorktree> {
    const place = await this.#open(target)
    // Uses #alone and not #change: a record that gets past the state check is interrupted or in
    // conflict already, and after a failure it can be recovered again.
    return this.#alone(place, async (options) => {
      const record = await this.#own(place, id)
      if (record.state !== 'interrupted' && record.state !== 'conflict') return shown(record)
      const merging = await git(['rev-parse', '--verify', '--quiet', 'MERGE_HEAD'], options)
      // Aborts only a merge of this copy's own head. If the person is merging some other commit in
      // the folder, MERGE_HEAD differs and that merge goes on.
      if (record.head !== null && merging.stdout.trim() === record.head) await git(['merge', '--abort'], options)
      const copy = await unlessMissing(findRepository(record.path))
      // With the folder gone, or no longer the root of a repository, there is nothing to go back
      // to, and the rest is cleared away.
      if (copy?.folder !== record.path) return shown(await this.#clear(place, record, options))
      // It was cut short before its files were there, and nobody has worked in it.
      if (!record.identity) await git(['reset', '--hard', '--quiet'], { ...options, cwd: record.path })
      // Head and identity are read from the disk again, so commits and files made in the copy
      // before the interruption are kept.
      return shown(await this.#ready(id))
    })
  }

  async #open(target: ChangesTarget): Promise<SourcePlace> {
    const place = await openPlace(this.#brain, target)
    // Where allocate answers with null, the other calls refuse. Past this line the repository is
    // certain to be there.
    if (!place?.repository || !(await isWhole(place.repository, place.folder))) return refuse('worktree_unavailable')
    return { ...place, repository: place.repository }
  }

  async #openTask(groupId: string, taskId: string) {
    const task = this.#brain.store.groupMemberWorkspaces.get(taskId)
    // An unknown task has no groupId and is refused here just like a task of another group.
    if (task?.groupId !== groupId) return refuse('worktree_stale')
    const repository = await unlessMissing(findRepository(await realTarget(task.integrationPath)))
    if (!repository || !(await isWhole(repository, task.integrationPath))) return refuse('worktree_unavailable')
    // No scope goes along, so #own can decide by the task alone.
    return { task, repository }
  }

  #settleTask(task: StoredMemberWorkspace, state: StoredMemberWorkspace['state']): void {
    this.#brain.store.groupMemberWorkspaces.save({ ...task, state, errorCode: state === 'conflict' ? 'worktree_conflict' : null })
  }

  /** Does something with one copy. If that fails on the way, it can be settled as after a crash. */
  #change<Result>(place: Owner, id: string, work: (options: GitOptions) => Promise<Result>): Promise<Result> {
    return this.#alone(place, async (options) => {
      try {
        return await work(options)
      } catch (error) {
        // Read anew, because work may have moved the record to another version. A refusal before
        // the first write, such as worktree_dirty, finds no unsettled record and leaves the copy
        // ready.
        const left = this.#brain.store.managedWorktrees.unsettled().find((record) => record.id === id)
        if (left) this.#interrupt(left)
        throw error
      }
    })
  }

  /**
   * Head and identity are handed on unchanged because recover needs both: the head to recognise
   * its own merge, the missing identity to know a copy that was never complete.
   */
  #interrupt({ id, version, head, identity }: StoredWorktree): void {
    this.#brain.store.managedWorktrees.update(id, version, { state: 'interrupted', head, identity })
  }

  #alone<Result>({ repository }: Owner, work: (options: GitOptions) => Promise<Result>): Promise<Result> {
    // Runs in the changes service's own write section for this repository. The options that work
    // receives point at the source; commands for the copy replace cwd.
    return changesOf(this.#brain).writes.alone(repository, work)
  }

  #stored(id: string): StoredWorktree {
    return this.#brain.store.managedWorktrees.get(id) ?? refuse('worktree_stale')
  }

  /** One that the conversation decides about, in the folder that it was made in. */
  async #own({ scope, task }: Owner, id: string): Promise<StoredWorktree> {
    const record = this.#stored(id)
    // A copy given to a task is out of reach for the conversation's own calls, even with the same
    // Bot and source folder.
    const isOwn = task ? task.worktreeId === id : record.botId === scope?.botId && record.sourcePath === scope.sourcePath && !this.#brain.store.managedWorktrees.taskOwned(id)
    if (!isOwn) return refuse('worktree_stale')
    const present = record.identity && (await unlessMissing(identityOf(record.path)))
    // A missing folder passes, since recover must still be able to settle its record. Only another
    // folder at the same path is refused, so that its files are not merged or deleted.
    if (record.identity && present && !isSame(record.identity.root, present)) return refuse('worktree_unavailable')
    return record
  }

  /** The same, while nobody works in it or in its source. */
  async #idle(place: Owner, id: string): Promise<StoredWorktree> {
    const record = await this.#own(place, id)
    if (record.state !== 'ready') refuse('worktree_stale')
    const workplace = workplaceOf(this.#brain)
    if ((await workplace.isBusy(record.path)) || (await workplace.isBusy(place.repository.folder))) refuse('changes_busy')
    const { background } = commandsOf(this.#brain)
    // Commands may belong to no conversation and then carry null, which is not among the bindings
    // and so doesn't hold anything up.
    const topics = new Set<string | null>(this.#brain.store.managedWorktrees.bindings(id))
    if (background.list(record.botId).some(({ status, conversationId }) => status === 'running' && topics.has(conversationId))) refuse('managed_background_running')
    return record
  }

  async #ready(id: string): Promise<StoredWorktree> {
    const { path, version } = this.#stored(id)
    const copy = await findRepository(path)
    // The answer must be the path itself. Any other folder would mean that the path lies inside
    // some other repository.
    if (copy?.folder !== path) return refuse('worktree_unavailable')
    const { commit } = await readHead({ cwd: path, signal: this.#brain.stopping })
    return this.#brain.store.managedWorktrees.update(id, version, { state: 'ready', head: commit ?? null, identity: await worktreeIdentity(copy) })
  }

  /** Removes the copy with all that belongs to it, and sends its conversations back to the folder that it was made from. */
  async #clear({ repository }: Owner, { id, path, branch, head, identity }: StoredWorktree, options: GitOptions): Promise<StoredWorktree> {
    const { managedWorktrees } = this.#brain.store
    // Conversations are sent back before the folder goes, so that none stays bound to a path that
    // is being deleted.
    for (const topicId of managedWorktrees.bindings(id)) {
      managedWorktrees.unbind(topicId)
      this.#tellFolder(topicId)
    }
    const trees = await listWorkTrees(repository, options.signal)
    // Git removes a copy that it lists, along with its own entry for it. A folder that Git doesn't
    // list is deleted as plain files, and one already missing is no error, so clearing can be
    // repeated.
    if (trees.some(({ folder }) => folder === path)) await removeWorkTree(repository, path, options.signal)
    else await unlessMissing(removeFolder(path))
    const ref = `refs/heads/${branch}`
    // Asks for one commit that only this branch reaches; --exclude has to precede --all, or the
    // branch would rule out its own commits. After a merge HEAD reaches them all, the output is
    // empty and the branch goes. After a conflict a commit is named and the branch stays. A
    // missing branch gives another exit code, and nothing is deleted.
    const others = await git(['rev-list', '--max-count=1', ref, '--not', `--exclude=${ref}`, '--all', 'HEAD'], options)
    if (others.exitCode === 0 && others.stdout === '') await git(['update-ref', '-d', ref], options)
    return managedWorktrees.update(id, this.#stored(id).version, { state: 'removed', head, identity })
  }

  /**
   * A group is told under its own key without a topic, a direct conversation under its Bot's key
   * with the topic. For a topic that is no longer stored nothing is sent.
   */
  #tellFolder(topicId: string): void {
    const { groupId, botId } = this.#brain.store.topics.get(topicId) ?? {}
    if (groupId) this.#brain.emit('changes.changed', { conversationKey: `group:${groupId}`, reason: 'folder' })
    else if (botId) this.#brain.emit('changes.changed', { conversationKey: `dm:${botId}`, topicId, reason: 'folder' })
  }
}

/** Whether the folder is the whole of a repository that keeps to itself. */
const isWhole = async (repository: Repository, folder: string): Promise<boolean> =>
  repository.folder === (await realTarget(folder)) && isSelfContained(repository)

export const services = defineService((brain) => new Worktrees(brain))
