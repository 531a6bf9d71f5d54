import { HANDOFF_LIMIT, type HandoffSpec } from '#contract/groups/handoff.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Assignment } from '#store/groups/groupAssignmentsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { lookForFiles, missingIn } from './deliveries.ts'
import { type MemberWork, startMemberWork } from './memberWork.ts'
import { memberNamed, nameOf } from './members.ts'
import type { Results } from './results.ts'
import { tellTask } from './taskNews.ts'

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

/** The work that a coordinator gives to members, each piece in a thread of its own. */
export class Assignments {
  readonly #brain: Brain
  readonly #results: Results
  /** Runs that were told of missing files. */
  readonly #incomplete = new Set<string>()

  constructor(brain: Brain, results: Results) {
    this.#brain = brain
    this.#results = results
    const { store, stopping, activity } = brain
    runs(brain).onStarted(({ id }) => {
      const taskId = store.runs.get(id)?.taskId
      if (taskId) tellTask(brain, taskId)
    })
    runs(brain).onEnded(({ run: { id } }) => {
      this.#incomplete.delete(id)
      const run = store.runs.get(id)
      // What the brain's own stop cut off comes again.
      if (!run?.groupId || stopping.aborted) return
      const end = activity.begin()
      results.ended(run)
        .catch((error: unknown) => logFault(brain, { module: 'groups', event: 'task_end_failed', runId: id }, error))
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
    const isPaused = store.groups.get(groupId)?.paused ?? false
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
      if (created && !isPaused) this.#begin(created, { parentRunId: run.id, cycleId: cycleId ?? null })
      return created
    })
    if (!task) refuseTask()
    const detail = { collaborationAction: 'assign', groupId, targetBotId: assignee.id, targetBotName: assignee.name, taskId: task.id, taskTitle: title, conversationId: topicId, toolCallId } as const
    store.audit.append({ botId: bot.id, runId: run.id, kind: 'collaboration.queued', detail })
    tellTask(this.#brain, task.id)
    return isPaused ? words.assignedInPause(task, assignee.name) : words.assigned(task, assignee.name)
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
      const missing = missingIn(await lookForFiles(this.#brain, mine()))
      if (missing.length > 0) throw new Error(words.incomplete(missing))
    }
    const task = mine()
    store.groupTasks.finish(task.id, bot.id, status, summary)
    store.groupTasks.bindFinish(task.id, run.id)
    store.audit.append({
      botId: bot.id, runId: run.id, kind: status === 'done' ? 'collaboration.completed' : 'collaboration.cancelled',
      detail: { collaborationAction: status === 'done' ? 'complete' : 'cancel', groupId: task.groupId, taskId: task.id, taskTitle: task.title, conversationId: task.threadConversationId },
    })
    tellTask(this.#brain, task.id)
    return words.finished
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
    this.#results.publish(id, resultMessageId)
    tellTask(this.#brain, id)
    this.#results.tellCoordinators(groupId)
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
    this.#results.tellCoordinators(groupId)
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
}

function refuseTask(): never {
  throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
}

/** Its member was cut off, though not by the person's stop, or has yet to begin. */
export const isHeld = ({ status, isWorking, runStatus, stopReason }: Assignment): boolean =>
  status === 'open' && !isWorking && (runStatus === null || (runStatus === 'aborted' && stopReason !== 'user_stopped'))
