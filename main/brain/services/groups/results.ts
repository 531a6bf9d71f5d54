import { userQuestionPause } from '#contract/execution/question.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { Run as RunRecord } from '#contract/runs/run.ts'
import type { Assignment } from '#store/groups/groupAssignmentsRepo.ts'

import type { Brain } from '../../brain.ts'
import { finalAnswer } from '../../engine/finalAnswer.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { announceGroup } from './announceGroup.ts'
import { missingIn, recordDelivery } from './deliveries.ts'
import { startMemberWork } from './memberWork.ts'
import { nameOf } from './members.ts'
import { tellMessage, tellTask } from './taskNews.ts'

/** All that a coordinator reads at once. */
const MAX_REPORTS = 40_000

/** What comes of the tasks that coordinators gave out: the person sees each result, and the coordinator goes on once all are there. */
export class Results {
  readonly #brain: Brain
  /** The tasks of which each run of a coordinator is being told. */
  readonly #telling = new Map<string, readonly string[]>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** A run of a group has ended. */
  async ended(run: RunRecord): Promise<void> {
    const { store } = this.#brain
    const told = this.#telling.get(run.id)
    this.#telling.delete(run.id)
    // What a pause cut off is told anew.
    const wasHeld = run.status === 'aborted' && run.stopReason !== 'user_stopped'
    if (told && !wasHeld) store.groupAssignments.told(told, run.id)
    if (run.taskId) await this.#settle(run.taskId, run)
    if (run.groupId) this.tellCoordinators(run.groupId)
  }

  /** After a start: what ended in the last moments of the process before. */
  async catchUp(): Promise<void> {
    const { store } = this.#brain
    for (const { taskId, runId, runStatus, isWorking } of store.groupAssignments.untold()) {
      const run = runId !== null && runStatus === 'done' && !isWorking ? store.runs.get(runId) : undefined
      if (run) await this.#settle(taskId, run)
    }
    for (const groupId of new Set(store.groupAssignments.untold().map((task) => task.groupId))) this.tellCoordinators(groupId)
  }

  /** Wakes the coordinator in each topic whose tasks have all ended. */
  tellCoordinators(groupId: string): void {
    const { store, stopping } = this.#brain
    const group = stopping.aborted ? undefined : store.groups.get(groupId)
    if (!group || group.paused || group.archivedAt) return
    const underWay = new Set([...this.#telling.values()].flat())
    const untold = store.groupAssignments.untold(groupId).filter(({ taskId }) => !underWay.has(taskId))
    for (const [topicId, tasks] of Map.groupBy(untold, (task) => task.topicId)) {
      const ended = tasks.some(({ isWorking }) => isWorking) ? [] : tasks.filter(hasEnded)
      if (ended.length === 0 || store.topics.get(topicId)?.archivedAt) continue
      try {
        const isWoken = store.database.transaction(() => {
          const hasRound = store.groupCycles.takeRound(groupId, group.autoRoundLimit)
          if (hasRound) this.#wake(groupId, group.coordinatorBotId, topicId, ended)
          return hasRound
        })
        if (!isWoken) this.#limited(groupId, group.autoRoundLimit)
      } catch (error) {
        // One without a model, for instance, hears of them when the group goes on.
        if (!(error instanceof RpcError)) throw error
      }
    }
  }

  /** Shows the result where the person talks with the group. */
  publish(taskId: string, attachmentSourceId?: string): void {
    const { taskResults, groupTasks } = this.#brain.store
    const task = groupTasks.get(taskId)
    if (task?.status !== 'done' || taskResults.hasTaskResult(taskId)) return
    tellMessage(this.#brain, task.groupId, taskResults.publishTaskResult(taskId, { ...(attachmentSourceId !== undefined && { attachmentSourceId }) }))
  }

  async #settle(taskId: string, run: RunRecord): Promise<void> {
    const { store, stopping } = this.#brain
    const task = store.groupTasks.get(taskId)
    if (task?.assigneeBotId === run.botId && store.groupAssignments.has(taskId)) {
      this.#closeIfDone(task, run)
      const closed = store.groupTasks.get(taskId)
      if (closed?.status === 'done' && closed.handoff?.state === 'pending') await recordDelivery(this.#brain, closed)
      if (stopping.aborted) return
      this.publish(taskId)
    }
    tellTask(this.#brain, taskId)
  }

  /** A member that just answers has done what it was asked for, unless it waits for something. */
  #closeIfDone(task: GroupTask, run: RunRecord): void {
    const { store } = this.#brain
    const reply = run.messageId === null ? undefined : store.messages.get(run.messageId)
    // It goes on once the person has decided.
    if (!reply || task.status !== 'open' || run.status !== 'done' || run.stopReason === 'approval_paused') return
    if (userQuestionPause(reply)) {
      this.#passOn(task, reply.id)
    } else if (!store.runs.hasActiveForTask(task.id, run.id) && !store.groupTasks.hasPendingChildren(task.id)) {
      store.groupTasks.finish(task.id, run.botId, 'done', finalAnswer(reply))
      store.groupTasks.bindFinish(task.id, run.id)
    }
  }

  /** Shows a question of the task's thread where the person talks with the group. */
  #passOn(task: GroupTask, messageId: string): void {
    const { store } = this.#brain
    const conversationId = store.topics.get(task.threadConversationId)?.threadOf
    if (!conversationId || store.taskResults.questionCopies(messageId).length > 0) return
    const copy = store.database.transaction(() => {
      const { id } = store.messages.create({ conversationId, botId: task.assigneeBotId, role: 'assistant', status: 'done', content: '' })
      store.taskResults.copyQuestion(messageId, id)
      return store.messages.get(id)
    })
    if (copy) tellMessage(this.#brain, task.groupId, copy)
  }

  #wake(groupId: string, botId: string, topicId: string, ended: readonly Assignment[]): void {
    const { store } = this.#brain
    const reports = ended.flatMap(({ taskId, assigneeBotId, runStatus, runId }) => {
      const task = store.groupTasks.get(taskId)
      const failure = task?.status === 'open' && runStatus === 'error' ? store.runs.get(runId ?? '')?.errorCode ?? 'internal' : undefined
      const about = { failure, missing: missingIn(task?.handoff?.items), room: MAX_REPORTS / ended.length }
      return task ? words.outcome(task, nameOf(this.#brain, assigneeBotId), about) : []
    })
    const parentRunId = ended.findLast(({ runId }) => runId !== null)?.runId ?? null
    const { id } = startMemberWork(this.#brain, { groupId, botId, topicId, input: words.outcomes(reports), cause: { parentRunId } })
    this.#telling.set(id, ended.map(({ taskId }) => taskId))
  }

  /** The person decides whether the Bots go on. */
  #limited(groupId: string, limit: number): void {
    const { rounds = 0 } = this.#brain.store.groupCycles.get(groupId) ?? {}
    this.#brain.emit('group.paused', { groupId, reason: 'limit', rounds, limit })
    announceGroup(this.#brain, groupId)
  }
}

/** One that was stopped, or that waits for the person, has nothing to tell yet. */
const hasEnded = ({ status, runStatus }: Assignment): boolean => status !== 'open' || runStatus === 'error'
