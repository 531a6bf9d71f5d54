/*
 * Has changed files reviewed by a subtask and keeps the findings in the store. A Bot's tool call,
 * the automatic review after a run, and the person's request for a working copy all meet in
 * #begin, which takes a snapshot and a patch, picks the reviewer and spawns the task. Hooks set in
 * the constructor then give that task its role and carry its status over to the stored review,
 * while the reviewing run adds its findings. Freshness is found by taking the snapshot again and
 * comparing hashes. The one state held in memory is the person's choice of the next reviewer.
 */
import { randomUUID } from 'node:crypto'
import { relative, resolve, sep } from 'node:path'

import type { Bot } from '#contract/bots/bot.ts'
import type { ReviewFinding, ReviewFreshness, ReviewScope, ReviewSummary } from '#contract/changes/review.ts'
import type { Reviewers } from '#contract/changes/reviewMethods.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { WorktreeReviewMethods } from '#contract/changes/worktreeMethods.ts'
import type { TaskSummary } from '#contract/execution/task.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Result } from '#contract/rpc/tables.ts'
import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import type { StoredReview } from '#store/runs/reviewExecutionsRepo.ts'

import type { Brain } from '../../brain.ts'
import { silentOutlet } from '../../engine/outlet.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import type { Tool } from '../../tools/tool.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { reviews as words } from '../../words/reviews.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { services as continuationsOf } from '../continuations/index.ts'
import { services as evidenceOf } from '../evidence/index.ts'
import { services as executionOf } from '../execution/index.ts'
import { scopeOf } from '../execution/plans.ts'
import type { TaskOrigin } from '../execution/subtasks.ts'
import { selectedFolders } from '../workplace/selectedFolders.ts'
import { targetRoot } from '../workplace/target.ts'
import { type ReadyWorktree, services as worktreesOf } from '../worktrees/index.ts'
import { patchOf, type ReviewedFolder, takeSnapshot } from './changedFiles.ts'

/** The built-in role for it. */
const REVIEWER_ROLE = 'code-reviewer'
/**
 * One hour, the longest that a run waits for its reviewer.
 */
const LONGEST_MS = 3_600_000

/**
 * A scope left undefined doesn't override the default. The whole entry is dropped once a review
 * begins.
 */
interface Choice {
  readonly botId: string
  readonly scope: ReviewScope | undefined
}

/** A reviewer looks at the code and changes nothing. */
const offersToReviewer = ({ group = '', attributes }: Tool, name: string): boolean =>
  name === 'review_finding' || (attributes.readOnly && ['files', 'code'].includes(group) && !['send_file', 'reveal_in_folder'].includes(name))

/** Lets Bots look through what was changed, and keeps what they find. */
export class Reviews {
  readonly #brain: Brain
  /** Who does the next review, by the Bot whose code it is. */
  readonly #chosen = new Map<string, Choice>()

  /**
   * Ties reviews to the life of subtasks. The hooks find the review by its task, so a subtask
   * without a stored review passes through them untouched.
   */
  constructor(brain: Brain) {
    this.#brain = brain
    const { reviews, childTasks } = brain.store
    const { subtasks } = executionOf(brain)
    // Answered from the stored summary, not from memory. Undefined means that the task is no
    // review and has no special role.
    subtasks.roleOf = (taskId) => {
      const summary = reviews.forTask(taskId)?.summary
      if (!summary) return undefined
      // Stays undefined when the author reviews its own code, or when the reviewing Bot no longer
      // exists.
      const reviewer = summary.reviewerBotId === undefined ? undefined : brain.store.bots.get(summary.reviewerBotId)
      // It works in the author's place, with the author's rights.
      return { offers: offersToReviewer, as: reviewer, prompt: words.role }
    }
    runs(brain).onStarted(({ kind, topicId }) => {
      // A started run is matched by its topic: topic to child task, child task to review.
      const task = kind === 'subtask' ? childTasks.ofTopic(topicId) : undefined
      const review = task && reviews.forTask(task.id)
      if (review) this.#save(review.summary, { status: 'running' })
    })
    subtasks.onSettled((task) => this.#ended(task))
  }

  /** Has the changes reviewed and gives what was found. The same call again gives the same review. */
  async review(run: RunContext, toolCallId: string, { scope: wanted, focus }: { scope?: ReviewScope | undefined; focus?: string | undefined }, signal: AbortSignal): Promise<StoredReview> {
    const { store } = this.#brain
    const author = run.request.bot
    // The pair of run and tool call identifies a review, so a repeated call begins no second one.
    const known = store.reviews.duplicate(run.id, toolCallId)
    if (known) return known
    const folder = await this.#folderOf(run)
    // What the call asks for comes first, then what the person chose, then "turn". This has to be
    // read before #begin, which drops the choice.
    const scope = wanted ?? this.#chosen.get(author.id)?.scope ?? 'turn'
    // What a command of this very turn has changed is still being looked for.
    await checkpointsOf(this.#brain).changesOf(run)
    const { id, task } = await this.#begin(run, toolCallId, { folder, scope, focus, rootId: this.#rootIdOf(run) }, signal)
    continuationsOf(this.#brain).read(await executionOf(this.#brain).subtasks.wait([task.id], LONGEST_MS, signal))
    // Status and findings arrived while this run was waiting, so the review is read afresh from
    // the store.
    const ended = store.reviews.get(id)
    if (!ended) throw new Error(words.gone)
    return ended
  }

  /** Has a working copy reviewed for the person, with all that was committed in it. */
  async reviewWorktree(target: ChangesTarget, id: string, signal: AbortSignal): Promise<Result<typeof WorktreeReviewMethods, 'worktrees.review'>> {
    const { worktree, topicId } = await worktreesOf(this.#brain).ready(target, id)
    // The commit that the working copy began with becomes since, which brings its own commits into
    // the review.
    const { botId, path, baseHead: since } = worktree
    const bot = this.#brain.store.bots.get(botId)
    if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    const outlet = silentOutlet()
    // There is no run that asks, so one is made up, with an empty input and an outlet of its own.
    // Its random id also makes the tool call id unique, so each request begins a new review.
    const person: TaskOrigin = { id: randomUUID(), request: { kind: 'chat', bot, topicId, input: [], outlet: () => outlet }, outlet }
    const folder = { botId, conversationId: topicId, root: await realTarget(path), since }
    const { task } = await this.#begin(person, `review:${person.id}`, { folder, scope: 'uncommitted', rootId: id, worktree }, signal)
    // The result has to name a run. A task that has none yet is answered as busy.
    if (task.runId === null) throw new RpcError(RpcErrorCodes.busy, 'changes_busy')
    return { runId: task.runId, botId, conversationId: topicId, rootId: id, path }
  }

  /**
   * Snapshot and patch are taken before the task is spawned, so the hash describes the files as
   * they were when the reviewer was called.
   */
  async #begin(
    origin: TaskOrigin,
    toolCallId: string,
    { folder, scope, focus, rootId, worktree }: { folder: ReviewedFolder; scope: ReviewScope; focus?: string | undefined; rootId: string; worktree?: ReadyWorktree },
    signal: AbortSignal,
  ): Promise<{ id: string; task: TaskSummary }> {
    const { store } = this.#brain
    const author = origin.request.bot
    const snapshot = await takeSnapshot(this.#brain, folder, scope, signal)
    // Nothing to review ends here, before there is a task or a stored review.
    if (!snapshot) throw new Error(words.nothing(scope))
    const patch = await patchOf(this.#brain, folder, scope, signal)
    // The person's choice wins, then the author's saved or recommended reviewer. If that Bot is
    // gone, the author reviews its own code.
    const reviewer = store.bots.get(this.#chosen.get(author.id)?.botId ?? this.#reviewerOf(author)) ?? author
    const at = new Date().toISOString()
    const id = randomUUID()
    // Used up only now. A review that failed for want of changes leaves the choice in place for
    // the next attempt.
    this.#chosen.delete(author.id)
    const task = await executionOf(this.#brain).subtasks.spawn(origin, toolCallId, { title: words.title, prompt: words.request(snapshot.paths, patch, focus) }, {
      as: reviewer,
      // The review is stored in this callback because it needs the task's id, and because the
      // hooks look it up by that id. Without it the reviewer would run as an ordinary subtask.
      stored: ({ id: taskId }) => {
        const ownTopicId = store.childTasks.get(taskId)?.ownTopicId
        // Ties the reviewer's own topic to the working copy, under the author's id. It applies
        // only to reviews of a working copy.
        if (worktree && ownTopicId) store.managedWorktrees.bind(ownTopicId, author.id, worktree.id, worktree.identity)
        store.reviews.create({
          summary: {
            ...scopeOf(origin), id, parentRunId: origin.id, taskId, rootId, ...(reviewer.id !== author.id && { reviewerBotId: reviewer.id }),
            status: 'queued', scope, freshness: 'current', findingsCount: 0, snapshotHash: snapshot.hash,
            coverage: { capturedFiles: snapshot.paths.length, complete: snapshot.isComplete && patch.isComplete }, createdAt: at, updatedAt: at,
          },
          source: { ...scopeOf(origin), runId: origin.id, messageId: origin.outlet.messageId ?? origin.id, ...(folder.groupId !== undefined && { groupId: folder.groupId }) },
          root: folder.root,
          bytes: 0,
        }, toolCallId)
      },
    })
    return { id, task }
  }

  /** Reviews what a run changed without its Bot having asked; a run never fails for want of a review. */
  async reviewQuietly(run: RunContext): Promise<readonly ReviewFinding[]> {
    try {
      // The tool call id is made from the run's id, so a run has at most one automatic review.
      // Asking again gives the same one.
      const { summary } = await this.review(run, `review:${run.id}`, { scope: 'turn' }, run.signal)
      return this.#brain.store.reviews.findings(summary.id).findings
    } catch (error) {
      // A run that was stopped still ends with its abort. Other failures are logged and count as
      // no findings.
      run.signal.throwIfAborted()
      this.#brain.logger.warn({ module: 'execution', event: 'automatic_review_failed', runId: run.id, reason: error instanceof Error ? error.message : String(error) })
      return []
    }
  }

  /** Keeps what a reviewing run has found in a file that is there, or was and is reviewed for being gone. */
  add(run: RunContext, finding: Pick<ReviewFinding, 'path' | 'line' | 'endLine' | 'severity' | 'message'>): void {
    const { store } = this.#brain
    // The folder comes from the review that this run carries out, not from the caller. A run
    // without a review can't add findings.
    const root = store.reviews.forRun(run.id)?.root
    if (root === undefined) throw new Error(words.noReview)
    const path = resolve(root, finding.path)
    // Refuses the folder itself and whatever lies outside: with the root /p, "../b.js" resolves to
    // /b.js.
    if (path === root || !isInside(root, path)) throw new Error(words.noSuchFile)
    // Redacted before it is cut, so the cut can't split something that redact would have
    // recognized whole.
    const message = store.redact(finding.message).slice(0, 2000)
    // Stored in one form, relative and with "/", whatever the reviewer wrote: "./src//a.js"
    // becomes "src/a.js".
    const review = store.reviews.addFinding({ ...finding, path: relative(root, path).replaceAll(sep, '/'), message, runId: run.id })
    if (review) this.#tell(review.summary)
  }

  /** The latest review of where a run works. */
  async latestFor(run: RunContext): Promise<StoredReview | undefined> {
    // Looks under the same Bot, conversation, group and real folder that a new review by this run
    // would use.
    return this.#brain.store.reviews.latestForFolder(await this.#folderOf(run))
  }

  async latest(target: ChangesTarget): Promise<StoredReview | undefined> {
    const { path: root } = await targetRoot(this.#brain, target)
    const [kind, id = ''] = target.conversationKey.split(':')
    // For a group, the id from the key is passed both as the Bot and as the group.
    if (kind === 'group') return this.#brain.store.reviews.latestForFolder({ botId: id, groupId: id, root })
    // Without a topic in the target, the current direct conversation counts. If there is none,
    // there is no review to give.
    const conversationId = target.topicId ?? this.#brain.store.topics.currentDmIfPresent(id)?.id
    return conversationId === undefined ? undefined : this.#brain.store.reviews.latestForFolder({ botId: id, root, conversationId })
  }

  /**
   * Takes the snapshot again with the scope of the review and compares the hashes. For the scope
   * "turn", a later run that changed other files makes the review stale too.
   */
  async freshness({ summary, source: { groupId }, root }: StoredReview, signal: AbortSignal): Promise<Exclude<ReviewFreshness, 'checking'>> {
    try {
      // Gives a commit only when rootId is that of a managed working copy, which keeps the
      // comparison on the same footing as the review.
      const since = this.#brain.store.managedWorktrees.get(summary.rootId)?.baseHead
      const now = await takeSnapshot(this.#brain, { ...summary, groupId, root, since }, summary.scope, signal)
      // No snapshot at all, as after the changes were undone, also counts as stale.
      return now?.hash === summary.snapshotHash ? 'current' : 'stale'
    } catch {
      // An abort is passed on. Other errors mean that the state can't be told.
      signal.throwIfAborted()
      return 'unavailable'
    }
  }

  /**
   * Sets the state of the named findings and then tells the listeners, so that they read the new
   * state.
   */
  update(review: StoredReview, ids: readonly string[], state: ReviewFinding['state']): void {
    this.#brain.store.reviews.setFindings(review, ids, state)
    this.#tell(review.summary)
  }

  /** The runs that review the folder now. */
  async underWay(target: ChangesTarget): Promise<string[]> {
    const { path } = await targetRoot(this.#brain, target)
    const { childTasks, reviews } = this.#brain.store
    // Goes from active runs to their reviews and keeps those with the same folder and the same
    // conversation or group. At most six are given.
    return runs(this.#brain).active.flatMap(({ id, kind, topicId }) => {
      const task = kind === 'subtask' ? childTasks.ofTopic(topicId) : undefined
      const review = task && reviews.forTask(task.id)
      return review?.root === path && sidebarKeyOf({ ...review.summary, ...review.source }) === target.conversationKey ? [id] : []
    }).slice(0, 6)
  }

  reviewers({ conversationKey }: ChangesTarget): Reviewers {
    const author = this.#authorOf(conversationKey)
    const bots = this.#candidates(author)
    // A saved reviewer that has since been archived or removed is no longer a candidate, and the
    // default is then null.
    const saved = bots.find(({ id }) => id === author.reviewBotId)?.id ?? null
    return {
      authorId: author.id,
      reviewerId: this.#chosen.get(author.id)?.botId ?? this.#reviewerOf(author),
      defaultId: saved,
      recommendedId: this.#recommendedFor(author),
      builtinMissing: !bots.some(({ role }) => role?.id === REVIEWER_ROLE),
      bots: bots.slice(0, 200).map(({ id, name, modelId, avatarShape, avatarColor, avatarEyes, avatarImage, role }) => ({ id, name, modelId, avatarShape, avatarColor, avatarEyes, avatarImage, role })),
    }
  }

  /**
   * Kept in memory until the next review of this author begins. A second choice replaces the
   * first, and a restart forgets it.
   */
  choose({ conversationKey }: ChangesTarget, botId: string, scope: ReviewScope | undefined): void {
    const author = this.#authorOf(conversationKey)
    if (!this.#candidates(author).some(({ id }) => id === botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    this.#chosen.set(author.id, { botId, scope })
  }

  /** The author first, so that no long list leaves it out. */
  #candidates(author: Bot): Bot[] {
    // Others qualify if they are chat Bots, not of the kind "agent" and not archived.
    const others = this.#brain.store.bots.list().filter(({ id, category, kind, archivedAt }) => id !== author.id && category === 'chat' && kind !== 'agent' && !archivedAt)
    return [author, ...others]
  }

  #recommendedFor(author: Bot): string {
    // The first other candidate with the built-in role, or the author when there is none.
    return this.#candidates(author).find(({ id, role }) => id !== author.id && role?.id === REVIEWER_ROLE)?.id ?? author.id
  }

  #reviewerOf(author: Bot): string {
    // The saved reviewer counts only while it is still a candidate. After that the recommendation
    // applies.
    return this.#candidates(author).find(({ id }) => id === author.reviewBotId)?.id ?? this.#recommendedFor(author)
  }

  #authorOf(conversationKey: string): Bot {
    // Only keys of direct conversations name an author: "dm:" is cut off and the rest is the Bot's
    // id. A group's key ends in the error below.
    const bot = conversationKey.startsWith('dm:') ? this.#brain.store.bots.get(conversationKey.slice(3)) : undefined
    if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    return bot
  }

  async #folderOf({ request }: RunContext): Promise<ReviewedFolder> {
    // The real path is used because reviews are stored and looked up by root, and a path through a
    // link would not match.
    return { botId: request.bot.id, conversationId: request.topicId, groupId: request.cause?.groupId ?? undefined, root: await realTarget(workplaceOf(this.#brain, request).primary) }
  }

  #rootIdOf({ request: { bot, topicId } }: RunContext): string {
    // The first folder selected for the topic stands for the review, or "home" when none is
    // selected.
    return selectedFolders(this.#brain, bot.id, this.#brain.store.topicFolders.selection(topicId))[0]?.id ?? 'home'
  }

  #ended({ id, status }: TaskSummary): void {
    const review = this.#brain.store.reviews.forTask(id)
    // Leaves other subtasks alone, and also a status that isn't one of the four final ones.
    if (!review || (status !== 'done' && status !== 'error' && status !== 'aborted' && status !== 'interrupted')) return
    const ended = this.#save(review.summary, { status })
    // A review serves as evidence only if it ran to its end. One that failed or was stopped is
    // saved and announced, but not cited.
    if (status === 'done') evidenceOf(this.#brain).review(ended)
    this.#tell(ended)
  }

  /**
   * Writes the whole summary back, so the one passed in should be freshly read. An older one would
   * bring back old values along with the change.
   */
  #save(summary: ReviewSummary, change: Partial<ReviewSummary>): ReviewSummary {
    const changed = { ...summary, ...change, updatedAt: new Date().toISOString() }
    this.#brain.store.reviews.save(changed)
    const { id, botId, conversationId } = changed
    this.#brain.emit('review.execution.changed', { id, botId, conversationId })
    return changed
  }

  #tell({ id, botId, conversationId }: ReviewSummary): void {
    // The summary has neither the group nor the folder, so the stored review is read for both. If
    // it is gone, nothing is sent.
    const review = this.#brain.store.reviews.get(id)
    if (review) this.#brain.emit('changes.changed', { conversationKey: sidebarKeyOf({ botId, groupId: review.source.groupId }), topicId: conversationId, rootPath: review.root, reason: 'review' })
  }
}
