import type { HandoffSpec } from '#contract/groups/handoff.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { HANDOFF_LIMIT } from '#contract/groups/handoff.ts'
import { userQuestionPause } from '#contract/execution/question.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import type { DeliveryItem } from '#contract/receipts/delivery.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Assignment } from '#store/groups/groupAssignmentsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { Run, RunResult } from '../../engine/run.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { announceGroup } from './announceGroup.ts'
import { checkFiles } from './deliveredFiles.ts'
import { type MemberWork, startMemberWork } from './memberWork.ts'
import { memberNamed, nameOf } from './members.ts'
import { tellMessage, tellTask } from './taskNews.ts'

export interface NewAssignment {
  readonly member: string
  readonly title: string
  readonly instructions: string
  readonly handoff?: Pick<HandoffSpec, 'files' | 'form' | 'condition'> | undefined
}

interface Resolution {
  readonly status: 'done' | 'cancelled'
  readonly summary: string
  /** The member's reply that holds what was wanted. */
  readonly resultMessageId?: string | undefined
}

/**
 * The work that a coordinator gives to members, each piece in a thread of its own. When all of it has ended, the
 * coordinator goes on with the results.
 */
export class Assignments {
  readonly #brain: Brain
  /** The tasks of which each run of a coordinator is being told. */
  readonly #telling = new Map<string, readonly string[]>()

  /** Runs that were told of missing files. */
  readonly #incomplete = new Set<string>()

  constructor(brain: Brain) {
    this.#brain = brain
    runs(brain).onStarted((run) => this.#tellState(run))
    runs(brain).onEnded(({ run, result }) => {
      const end = brain.activity.begin()
      this.#ended(run, result)
        .catch((error: unknown) => logFault(brain, { module: 'groups', event: 'task_end_failed', runId: run.id }, error))
        .finally(end)
    })
  }

  /** Says what the coordinator reads about it. */
  assign(run: RunContext, toolCallId: string, { member, title, instructions, handoff }: NewAssignment): string {
    const { store } = this.#brain
    const { request: { bot, topicId, group: part, cause: { groupId, taskId, cycleId } = {} } } = run
    if (!groupId || !part?.isCoordinator || taskId) throw new Error(words.onlyCoordinator)
    const assignee = memberNamed(this.#brain, groupId, bot.id, member)
    const same = store.groupTasks.findOpenTitle(groupId, assignee.id, title)
    if (same) return words.alreadyAssigned(same, assignee.name)
    const task = store.database.transaction(() => {
      if (!store.groupCycles.takeHandoff(groupId)) throw new Error(words.tooManyHandoffs(HANDOFF_LIMIT))
      const { id } = store.groupTasks.create({ groupId, title, instructions, assigneeBotId: assignee.id, createdByBotId: bot.id })
      store.groupTasks.bindSource(id, run.id)
      store.groupTasks.bindCycle(id, cycleId ?? null)
      store.groupAssignments.add(id)
      if (handoff) {
        const spec: HandoffSpec = { workflow: null, deliverables: [], acceptance: [], ...handoff }
        store.groupHandoffs.create({ taskId: id, spec, baseFolder: null })
      }
      const created = store.groupTasks.get(id)
      // It begins once the person lets the group go on.
      if (created && !store.groups.get(groupId)?.paused) this.#begin(created, { parentRunId: run.id, cycleId: cycleId ?? null })
      return created
    })
    if (!task) throw new Error(words.noTask)
    const detail = { collaborationAction: 'assign', groupId, targetBotId: assignee.id, taskId: task.id, conversationId: topicId, toolCallId } as const
    store.audit.append({ botId: bot.id, runId: run.id, kind: 'collaboration.queued', detail })
    tellTask(this.#brain, task.id)
    return words.assigned(task, assignee.name)
  }

  /** The member closes its task. When files are missing it hears so once, and may then say why. */
  async finish(run: RunContext, status: 'done' | 'cancelled', summary: string): Promise<string> {
    const { store } = this.#brain
    const { bot, cause: { taskId } = {} } = run.request
    const mine = (): GroupTask => {
      const task = taskId ? store.groupTasks.get(taskId) : undefined
      if (task?.assigneeBotId !== bot.id || task.status !== 'open') throw new Error(words.noTask)
      return task
    }
    if (status === 'done' && !this.#incomplete.has(run.id)) {
      this.#incomplete.add(run.id)
      const missing = missingIn(await this.#filesOf(mine()) ?? [])
      if (missing.length > 0) throw new Error(words.incomplete(missing))
    }
    const task = mine()
    store.groupTasks.finish(task.id, bot.id, status, summary)
    store.groupTasks.bindFinish(task.id, run.id)
    tellTask(this.#brain, task.id)
    return words.finished
  }

  /** How those files stand that the coordinator wants from a task. The steps of plans have checks of their own. */
  async #filesOf({ id, assigneeBotId, threadConversationId: topicId }: GroupTask): Promise<DeliveryItem[] | undefined> {
    const { spec } = this.#brain.store.groupHandoffs.get(id) ?? {}
    if (!spec || spec.workflowStep) return undefined
    return checkFiles(workplaceOf(this.#brain, { bot: { id: assigneeBotId }, topicId }).primary, spec.files)
  }

  /** Records what came of a task that is done. */
  async #judge(task: GroupTask): Promise<void> {
    const { groupHandoffs } = this.#brain.store
    const begun = performance.now()
    const items = await this.#filesOf(task)
    if (!items || this.#brain.stopping.aborted) return
    const artifacts = items.flatMap(({ status, deliverable }) => (status === 'pass' && deliverable ? [deliverable] : []))
    groupHandoffs.setResult(task.id, { items, artifacts, durationMs: Math.round(performance.now() - begun) })
    groupHandoffs.setState(task.id, artifacts.length === items.length ? 'met' : 'unmet')
  }

  /** The person closes a task, whatever its member makes of it. */
  resolve({ id, groupId, status: before }: GroupTask, { status, summary, resultMessageId }: Resolution): GroupTask {
    const { store } = this.#brain
    const task = store.database.transaction(() => {
      const { assigneeBotId } = store.groupTasks.get(id) ?? refuseTask()
      store.groupTasks.finish(id, assigneeBotId, status, summary)
      store.groupHandoffs.confirmByUser(id)
      // Whoever takes work back wants nobody to begin it anew.
      if (before === 'open' && status === 'cancelled') store.groupAssignments.told([id], store.runs.latestForTask(id)?.id ?? id)
      return store.groupTasks.get(id) ?? refuseTask()
    })
    for (const run of runs(this.#brain).active) if (store.runs.get(run.id)?.taskId === id) run.stop()
    this.#publish(id, resultMessageId)
    tellTask(this.#brain, id)
    this.tellCoordinators(groupId)
    return task
  }

  /** Begins whatever waits: work that was cut off, and coordinators that are to hear results. */
  goOn(groupId: string): void {
    const { store } = this.#brain
    for (const assignment of store.groupAssignments.untold(groupId).filter(isHeld)) {
      const task = store.groupTasks.get(assignment.taskId)
      try {
        if (task) this.#begin(task, {}, assignment.runId)
      } catch (error) {
        // The others can go on all the same.
        if (!(error instanceof RpcError)) logFault(this.#brain, { module: 'groups', event: 'task_start_failed' }, error)
      }
    }
    this.tellCoordinators(groupId)
  }

  /** Wakes the coordinator in each topic whose tasks have all ended. */
  tellCoordinators(groupId: string): void {
    const group = this.#brain.store.groups.get(groupId)
    if (!group || group.paused || group.archivedAt || this.#brain.stopping.aborted) return
    const underWay = new Set([...this.#telling.values()].flat())
    const untold = this.#brain.store.groupAssignments.untold(groupId).filter(({ taskId }) => !underWay.has(taskId))
    for (const [topicId, tasks] of Map.groupBy(untold, (task) => task.topicId)) {
      if (tasks.some(({ isWorking }) => isWorking)) continue
      const ended = tasks.filter(hasEnded)
      if (ended.length > 0) this.#wake(groupId, topicId, ended)
    }
  }

  /** Lets the member do its task, or go on with it where a run was cut off. */
  #begin({ id: taskId, groupId, assigneeBotId, createdByBotId, title, instructions }: GroupTask, cause: MemberWork['cause'], cutOff: string | null = null): void {
    const { spec } = this.#brain.store.groupHandoffs.get(taskId) ?? {}
    const request = [words.request(nameOf(this.#brain, createdByBotId), instructions), spec && words.expects(spec)].filter(Boolean).join('\n\n')
    startMemberWork(this.#brain, {
      groupId, taskId, botId: assigneeBotId,
      input: cutOff === null ? request : words.resumed,
      instructions: words.assignee(title),
      cause: { triggerKey: `task:${taskId}`, ...(cutOff !== null && { afterRunId: cutOff, parentRunId: cutOff }), ...cause },
    })
  }

  #wake(groupId: string, topicId: string, ended: readonly Assignment[]): void {
    const { store } = this.#brain
    const group = store.groups.get(groupId)
    const topic = store.topics.get(topicId)
    if (!group || !topic || topic.archivedAt) return
    if (!store.groupCycles.takeRound(groupId, group.autoRoundLimit)) return this.#limited(groupId, group.autoRoundLimit)
    const reports = ended.flatMap(({ taskId, assigneeBotId, runStatus, runId }) => {
      const task = store.groupTasks.get(taskId)
      const failure = task?.status === 'open' && runStatus === 'error' ? store.runs.get(runId ?? '')?.errorCode ?? 'internal' : undefined
      const about = { failure, missing: missingIn(task?.handoff?.items ?? []), room: MAX_REPORTS / ended.length }
      return task ? words.outcome(task, nameOf(this.#brain, assigneeBotId), about) : []
    })
    const parentRunId = ended.findLast(({ runId }) => runId !== null)?.runId ?? null
    const { id } = startMemberWork(this.#brain, { groupId, botId: group.coordinatorBotId, topicId, input: words.outcomes(reports), cause: { parentRunId } })
    this.#telling.set(id, ended.map(({ taskId }) => taskId))
  }

  /** The person decides whether the Bots go on. */
  #limited(groupId: string, limit: number): void {
    const { rounds = 0 } = this.#brain.store.groupCycles.get(groupId) ?? {}
    this.#brain.emit('group.paused', { groupId, reason: 'limit', rounds, limit })
    announceGroup(this.#brain, groupId)
  }

  #tellState({ id }: Run): void {
    const taskId = this.#brain.store.runs.get(id)?.taskId
    if (taskId) tellTask(this.#brain, taskId)
  }

  async #ended(run: Run, result: RunResult): Promise<void> {
    const { store, stopping } = this.#brain
    const told = this.#telling.get(run.id)
    this.#telling.delete(run.id)
    this.#incomplete.delete(run.id)
    const record = store.runs.get(run.id)
    // What the brain's own stop cut off comes again.
    if (!record?.groupId || stopping.aborted) return
    const wasHeld = record.status === 'aborted' && record.stopReason !== 'user_stopped'
    if (told && !wasHeld) store.groupAssignments.told(told, run.id)
    if (record.taskId) await this.#taskEnded(record.taskId, run, result)
    this.tellCoordinators(record.groupId)
  }

  async #taskEnded(taskId: string, run: Run, result: RunResult): Promise<void> {
    const { store, stopping } = this.#brain
    const task = store.groupTasks.get(taskId)
    if (task?.assigneeBotId === run.botId && store.groupAssignments.has(taskId)) {
      const message = run.outlet.messageId ? store.messages.get(run.outlet.messageId) : undefined
      const isPaused = message !== undefined && recordedFact(message, 'executionPause') !== undefined
      if (message && userQuestionPause(message)) this.#passOn(task, message.id)
      const isLast = result.status === 'done' && result.stopReason === 'stop' && !isPaused && !store.runs.hasActiveForTask(taskId, run.id)
      // A member that just answers has done what it was asked for.
      if (isLast && task.status === 'open' && !store.groupTasks.hasPendingChildren(taskId)) {
        store.groupTasks.finish(taskId, run.botId, 'done', result.text)
        store.groupTasks.bindFinish(taskId, run.id)
      }
      const closed = store.groupTasks.get(taskId)
      if (closed?.status === 'done' && closed.handoff?.state === 'pending') await this.#judge(closed)
      if (stopping.aborted) return
      this.#publish(taskId)
    }
    tellTask(this.#brain, taskId)
  }

  /** Shows the result where the person talks with the group. */
  #publish(taskId: string, attachmentSourceId?: string): void {
    const { store } = this.#brain
    const task = store.groupTasks.get(taskId)
    if (task?.status !== 'done' || store.taskResults.hasTaskResult(taskId)) return
    tellMessage(this.#brain, task.groupId, store.taskResults.publishTaskResult(taskId, { ...(attachmentSourceId !== undefined && { attachmentSourceId }) }))
  }

  /** Shows a question of the task's thread there, too. */
  #passOn(task: GroupTask, messageId: string): void {
    const { store } = this.#brain
    const conversationId = store.topics.get(task.threadConversationId)?.threadOf
    if (!conversationId) return
    const copy = store.database.transaction(() => {
      const { id } = store.messages.create({ conversationId, botId: task.assigneeBotId, role: 'assistant', status: 'done', content: '' })
      store.taskResults.copyQuestion(messageId, id)
      return store.messages.get(id)
    })
    if (copy) tellMessage(this.#brain, task.groupId, copy)
  }
}

function refuseTask(): never {
  throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
}

const missingIn = (items: readonly DeliveryItem[]): string[] =>
  items.flatMap(({ status, deliverable }) => (status === 'fail' && deliverable ? [deliverable] : []))

const MAX_REPORTS = 40_000

/** Its member was cut off, though not by the person's stop, or has yet to begin. */
export const isHeld = ({ status, isWorking, runStatus, stopReason }: Assignment): boolean =>
  status === 'open' && !isWorking && (runStatus === null || (runStatus === 'aborted' && stopReason !== 'user_stopped'))

/** One that was stopped, or that waits for the person, has nothing to tell yet. */
const hasEnded = ({ status, runStatus }: Assignment): boolean => status !== 'open' || runStatus === 'error'
