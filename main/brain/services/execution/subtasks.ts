import type { Bot } from '#contract/bots/bot.ts'
import { chatAddition, type ChatAdditionMode } from '#contract/chat/additions.ts'
import type { TaskMessageReceipt } from '#contract/execution/taskMethods.ts'
import type { TaskStatus, TaskSummary } from '#contract/execution/task.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { Emitter, type Event } from '#platform/base/event.ts'
import { untilAborted } from '#platform/base/wait.ts'
import { userText } from '#platform/models/message.ts'
import type { ChildTask } from '#store/execution/childTasksRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { Run, RunResult } from '../../engine/run.ts'
import type { RunContext, RunRequest } from '../../engine/runContext.ts'
import { finalAnswer } from '../../engine/finalAnswer.ts'
import { chooseModel } from '../../engine/runModel.ts'
import { runs } from '../../engine/runs.ts'
import { startReply } from '../../engine/startReply.ts'
import type { Tool } from '../../tools/tool.ts'
import { tasks as words } from '../../words/tasks.ts'
import { authorityOf, hasSameFolders } from './authority.ts'
import type { Budgets } from './budgets.ts'
import { scopeOf } from './plans.ts'

const LIVE: ReadonlySet<TaskStatus> = new Set(['queued', 'running', 'stopping'])
export const isLive = ({ status }: Pick<TaskSummary, 'status'>): boolean => LIVE.has(status)

/** More than a run takes. */
const MAX_UNREAD = 50

/** Only the Bot that a person talks with asks them. */
const offersToSubtask = (_: Tool, name: string): boolean => name !== 'ask_user'

export interface NewSubtask {
  readonly title: string
  readonly prompt: string
  readonly mode?: 'plan' | undefined
}

/** Who hands on a task: a run, or the person in its place, whose id is then no run's. */
export type TaskOrigin = Pick<RunContext, 'id' | 'request' | 'outlet'>

/** How the runs of a task differ from the work of the Bot that handed it on. */
export interface TaskRole {
  /** Whose persona and model do the work, in the place and with the rights of the Bot itself. */
  readonly as?: Bot | undefined
  readonly offers: NonNullable<RunRequest['offers']>
  readonly prompt: string
}

/** Work that running Bots hand to runs of their own. All of them spend the budget of the run at the top. */
export class Subtasks {
  readonly #brain: Brain
  readonly #budgets: Budgets
  readonly #settled: Emitter<TaskSummary>
  /** Whoever hands on tasks of its own kind says here what they are. */
  roleOf: (taskId: string) => TaskRole | undefined = () => undefined

  constructor(brain: Brain, budgets: Budgets) {
    this.#brain = brain
    this.#budgets = budgets
    this.#settled = new Emitter((error) => logFault(brain, { module: 'execution', event: 'task_listener_failed' }, error))
    runs(brain).onEnded(({ run, result }) => this.#runEnded(run, result))
  }

  /** A task has ended, and nobody but the person can make it go on. */
  get onSettled(): Event<TaskSummary> {
    return this.#settled.event
  }

  /** Fails with words for the model when the budget has no room for another task. */
  async spawn(
    run: TaskOrigin,
    sourceToolCallId: string,
    { title, prompt, mode }: NewSubtask,
    /** `stored` is called in the transaction that stores the task, for what belongs to it. */
    { as, stored }: { readonly as?: Bot; readonly stored?: (task: TaskSummary) => void } = {},
  ): Promise<TaskSummary> {
    const { store } = this.#brain
    const scope = scopeOf(run)
    const authority = await authorityOf(this.#brain, run)
    const rootRunId = this.#budgets.open(run)
    const parentTaskId = store.childTasks.ofTopic(scope.conversationId)?.id ?? null
    const depth = this.#depthOf(parentTaskId) + 1
    const task = store.database.transaction(() => {
      const budget = store.budgets.get(rootRunId)
      if (budget && depth > budget.limits.childDepth) throw new Error(words.tooDeep)
      if (budget && budget.childTasks >= budget.limits.childTasks) throw new Error(words.tooMany(budget.limits.childTasks))
      const isPlanning = mode === 'plan' || authority.mode === 'plan'
      const created = store.childTasks.create({
        ...scope, parentTaskId, rootRunId, parentRunId: run.id, title, sourceToolCallId, prompt,
        authority: { ...authority, mode: isPlanning ? 'plan' : 'execute' },
      })
      const own = store.childTasks.get(created.id)?.ownTopicId
      if (own && isPlanning) store.executionSettings.set({ botId: scope.botId, conversationId: own }, 0, { mode: 'plan' })
      const isOther = as !== undefined && as.id !== scope.botId
      const model = isOther ? chooseModel(this.#brain, as, undefined) : run.request.model ?? chooseModel(this.#brain, run.request.bot, scope.conversationId)
      if (own && model) store.topics.setTopicModel(own, { provider: model.provider, id: model.id, thinkingLevel: model.thinkingLevel })
      stored?.(created)
      return created
    })
    this.#budgets.change(rootRunId, (used) => ({ childTasks: used.childTasks + 1, maxDepth: Math.max(used.maxDepth, depth) }))
    this.#tell(task)
    this.#startWaiting(rootRunId)
    return store.childTasks.get(task.id)?.summary ?? task
  }

  /** Hands a message to the run that works on a task. The same request again is the same message. */
  message({ summary, ownTopicId }: ChildTask, requestId: string, text: string, mode: ChatAdditionMode = 'steer'): TaskMessageReceipt {
    const { store } = this.#brain
    const run = summary.runId === null ? undefined : runs(this.#brain).find(summary.runId)
    if (store.messages.get(requestId)) return { task: summary, delivery: 'delivered' }
    if (summary.status === 'stopping') return { task: summary, delivery: 'stopping' }
    if (!isLive(summary)) throw new RpcError(RpcErrorCodes.busy, 'task_ended')
    if (!run || run.hasEnded || ownTopicId === null) return { task: summary, delivery: 'deferred' }
    run.requireRoom()
    const usage = { chatAddition: { requestId, mode, state: 'queued' } }
    const message = store.messages.create({ id: requestId, conversationId: ownTopicId, role: 'user', status: 'done', runId: run.id, content: text, usage })
    run.add(message, { message: userText(text), source: requestId })
    return { task: summary, delivery: 'queued' }
  }

  /** Ends a task; one that has ended stays as it is. */
  cancel({ id, status, runId }: TaskSummary): void {
    const { childTasks } = this.#brain.store
    if (status === 'queued') {
      const ended = childTasks.finish(id, 'aborted')
      if (ended) this.#settle(ended)
    } else if (status === 'running') {
      const stopping = childTasks.stop(id)
      if (stopping) this.#tell(stopping)
      if (runId !== null) runs(this.#brain).abort(runId)
    }
  }

  /** Lets a task go on that was cut off or failed. */
  async resume(id: string, { expectedVersion, verifiedSideEffects = false }: { expectedVersion: number; verifiedSideEffects?: boolean | undefined }): Promise<Run> {
    const { store } = this.#brain
    const known = store.childTasks.get(id)
    if (known?.authority && !await hasSameFolders(known.authority)) throw new RpcError(RpcErrorCodes.busy, 'task_workplace_changed')
    // Whoever asks twice gets one run.
    const task = store.childTasks.get(id)
    if (task?.summary.version !== expectedVersion) throw new RpcError(RpcErrorCodes.busy, 'task_changed')
    const { summary: { status, needsVerification, runId }, authority, ownTopicId } = task
    if (!['interrupted', 'error'].includes(status) || !authority || ownTopicId === null) throw new RpcError(RpcErrorCodes.busy, 'task_unavailable')
    if (needsVerification && !verifiedSideEffects) throw new RpcError(RpcErrorCodes.busy, 'task_needs_verification')
    return this.#start(task, runId)
  }

  /** The tasks once all have ended, or as they are when the time is up. */
  async wait(ids: readonly string[], ms: number, signal: AbortSignal): Promise<TaskSummary[]> {
    const look = (): TaskSummary[] => ids.flatMap((id) => this.#brain.store.childTasks.get(id)?.summary ?? [])
    const { promise, resolve } = Promise.withResolvers<void>()
    const check = (): void => {
      if (!look().some(isLive)) resolve()
    }
    const unsubscribe = this.onSettled(check)
    const timer = setTimeout(resolve, ms)
    try {
      check()
      await untilAborted(promise, signal)
      return look()
    } finally {
      clearTimeout(timer)
      unsubscribe()
    }
  }

  #depthOf(taskId: string | null): number {
    let depth = 0
    for (let id = taskId; id !== null; id = this.#brain.store.childTasks.get(id)?.summary.parentTaskId ?? null) depth++
    return depth
  }

  /** Those that found no room begin in their order. */
  #startWaiting(rootRunId: string): void {
    const { store, stopping } = this.#brain
    const limit = store.budgets.get(rootRunId)?.limits.childConcurrency ?? 1
    const live = store.childTasks.liveOf(rootRunId)
    let working = live.filter(({ status }) => status !== 'queued').length
    for (const { id, status } of live) {
      if (status !== 'queued' || working >= limit || stopping.aborted) continue
      const task = store.childTasks.get(id)
      if (!task) continue
      try {
        this.#start(task, null)
        working++
      } catch (error) {
        if (!(error instanceof RpcError)) logFault(this.#brain, { module: 'execution', event: 'task_start_failed' }, error)
        const failed = store.childTasks.finish(id, 'error', error instanceof RpcError ? error.message : null)
        if (failed) this.#settle(failed)
      }
    }
  }

  #start({ summary, prompt, ownTopicId: topicId }: ChildTask, resumedFrom: string | null): Run {
    const { store } = this.#brain
    const bot = store.bots.get(summary.botId)
    if (!bot || bot.archivedAt || topicId === null) throw new RpcError(RpcErrorCodes.busy, 'task_unavailable')
    const role = this.roleOf(summary.id)
    const [run, task] = store.database.transaction(() => {
      const started = startReply(this.#brain, {
        kind: 'subtask', bot: { ...(role?.as ?? bot), id: bot.id, isMain: bot.isMain }, topicId, offers: role?.offers ?? offersToSubtask,
        cause: { parentRunId: summary.parentRunId, automatic: true, ...(resumedFrom !== null && { afterRunId: resumedFrom }) },
        ...(resumedFrom === null ? { text: prompt, message: { usage: null }, startsTopic: true } : { text: words.resumed }),
        prompt: (sections) => sections.set('task', role?.prompt ?? words.role(summary.title)),
      })
      if (resumedFrom !== null) {
        this.#handOver(topicId, resumedFrom)
        store.runRecovery.record(started.id, { rootRunId: store.runRecovery.root(resumedFrom) ?? resumedFrom, resumedFrom })
      }
      return [started, store.childTasks.start(summary.id, started.id)]
    })
    this.#countWorking(summary.rootRunId)
    if (task) this.#tell(task)
    return run
  }

  /** What was written to a task and never read counts as said from now on, so that the run that goes on reads it. */
  #handOver(topicId: string, runId: string): void {
    const { messages } = this.#brain.store
    for (const message of messages.list(topicId, { limit: MAX_UNREAD })) {
      const addition = chatAddition(message)
      if (message.runId === runId && (addition?.state === 'queued' || addition?.state === 'unsent')) messages.record(message.id, { chatAddition: { ...addition, state: 'processed' } })
    }
  }

  #runEnded(run: Run, result: RunResult): void {
    // At the next start, what this one cut off counts as interrupted.
    if (this.#brain.stopping.aborted) return
    const { childTasks } = this.#brain.store
    if (run.kind === 'subtask') {
      const task = childTasks.ofTopic(run.topicId)
      const ended = task?.runId === run.id ? childTasks.finish(task.id, result.status, this.#answerOf(run, result)) : undefined
      if (ended) this.#settle(ended)
    }
    // Whoever stops a Bot stops all that it has begun.
    if (result.status === 'aborted') for (const task of this.#startedBy(run)) this.cancel(task)
  }

  #startedBy({ id, botId, topicId }: Run): TaskSummary[] {
    return this.#brain.store.childTasks.list({ botId, conversationId: topicId }).items.filter((task) => task.parentRunId === id && isLive(task))
  }

  /** What was written last, without what was said on the way. */
  #answerOf({ outlet }: Run, { text }: RunResult): string {
    const message = outlet.messageId ? this.#brain.store.messages.get(outlet.messageId) : undefined
    return message ? finalAnswer(message) : text
  }

  #settle(task: TaskSummary): void {
    this.#countWorking(task.rootRunId)
    this.#tell(task)
    this.#settled.fire(task)
    this.#startWaiting(task.rootRunId)
  }

  #countWorking(rootRunId: string): void {
    const activeChildren = this.#brain.store.childTasks.liveOf(rootRunId).filter(({ status }) => status !== 'queued').length
    this.#budgets.change(rootRunId, () => ({ activeChildren }))
  }

  #tell(task: TaskSummary): void {
    this.#brain.emit('execution.task.changed', task)
  }
}
