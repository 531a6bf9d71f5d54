import { randomUUID } from 'node:crypto'

import type { ContinuationPending } from '#contract/execution/continuation.ts'
import type { TaskSummary } from '#contract/execution/task.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { ContinuationIntent } from '#store/runs/continuationIntentsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { Run } from '../../engine/run.ts'
import { runs } from '../../engine/runs.ts'
import { startReply } from '../../engine/startReply.ts'
import { tasks as words } from '../../words/tasks.ts'
import { CONTINUATION_PREFIX } from '../execution/budgetRoot.ts'
import { services as executionOf } from '../execution/index.ts'
import { services as noticesOf } from '../notices/index.ts'

/** So often work goes on by itself before the person has to look. */
const MAX_ROUNDS = 10

interface Resumed {
  resumed: number
  dropped: number
  kept: number
  busy: number
}

/**
 * Wakes a Bot when tasks that it started have ended after its own turn. What is to come is stored, so that the person can
 * decide about it when the program was ended in between.
 */
export class Continuations {
  readonly #brain: Brain
  /** The topics in which work goes on by itself as soon as their Bot is free. All others wait for the person. */
  readonly #automatic = new Set<string>()
  /** The run at work in each topic. */
  readonly #working = new Map<string, string>()

  constructor(brain: Brain) {
    this.#brain = brain
    executionOf(brain).subtasks.onSettled((task) => this.#settled(task))
    runs(brain).onStarted((run) => this.#taken(run))
    runs(brain).onEnded(({ run: { id, topicId }, result }) => {
      if (this.#working.get(topicId) === id) this.#working.delete(topicId)
      if (!this.#automatic.has(topicId)) return
      // Whoever stops a Bot doesn't want it to begin again by itself.
      if (result.status === 'aborted') this.#leaveToPerson(topicId)
      else this.#goOn(topicId)
    })
  }

  /** Topics in which the person has to decide. */
  list(after: string | undefined, limit: number): { items: ContinuationPending[]; nextAfter: string | null } {
    const items = this.#brain.store.continuationIntents.topics(after, limit)
    const nextAfter = items.length === limit ? items.at(-1)?.conversationId ?? null : null
    return { items: items.filter(({ conversationId }) => !this.#automatic.has(conversationId)), nextAfter }
  }

  resume(topicId: string): Resumed {
    const outcome = { resumed: 0, dropped: 0, kept: 0, busy: 0 }
    for (const [rootRunId, intents] of this.#chains(topicId)) {
      const [first] = intents
      if (!first || !this.#tasksOf(intents).length) {
        this.#brain.store.continuationIntents.release(rootRunId)
        outcome.dropped++
        this.#record(intents, 'dropped')
      } else if (this.#working.has(topicId)) {
        outcome.busy++
      } else {
        // The person has looked, so the count begins anew.
        this.#brain.store.continuationLedgers.release(rootRunId)
        const restore = this.#start(intents) ? 'resumed' : 'dropped'
        outcome[restore]++
        this.#record(intents, restore)
      }
    }
    this.#tell(topicId)
    return outcome
  }

  discard(topicId: string): number {
    const chains = this.#chains(topicId)
    for (const [rootRunId, intents] of chains) {
      this.#forget(rootRunId)
      this.#record(intents, 'discarded')
    }
    this.#automatic.delete(topicId)
    this.#tell(topicId)
    return chains.size
  }

  /** The Bot has read these results itself. */
  read(tasks: readonly TaskSummary[]): void {
    for (const { rootRunId, id } of tasks) this.#brain.store.continuationIntents.delete(rootRunId, 'summary', id)
  }

  /** What the person's decision did. */
  #record([first]: readonly ContinuationIntent[], restore: 'resumed' | 'dropped' | 'discarded'): void {
    if (!first) return
    const { botId, runId, conversationId } = first
    this.#brain.store.audit.append({ botId, runId, kind: 'execution.continuation.restored', detail: { conversationId, restore } })
  }

  #settled(task: TaskSummary): void {
    const { store, stopping } = this.#brain
    const { id, rootRunId, botId, conversationId, parentRunId, version } = task
    const parent = store.runs.get(parentRunId)
    // A task that was stopped has nothing to tell, whoever stopped the parent wants no more of it, and what the person began is for them alone.
    if (stopping.aborted || task.status === 'aborted' || !parent || parent.stopReason === 'user_stopped') return
    // A task waits itself for those that it starts.
    if (store.topics.isInternal(conversationId)) return
    store.continuationIntents.save({
      rootRunId, kind: 'summary', subjectId: id, botId, conversationId, runId: parentRunId, authorityRef: null, planVersion: null,
      planFingerprint: null, progress: null, triggerId: null, groupId: parent.groupId, taskId: parent.taskId,
      pauseState: 'clear', pauseReason: null, taskVersion: version, dispatchedRunId: null,
    })
    this.#automatic.add(conversationId)
    if (!this.#working.has(conversationId)) this.#goOn(conversationId)
  }

  #goOn(topicId: string): void {
    if (this.#brain.stopping.aborted) return
    const groupId = this.#brain.store.topics.get(topicId)?.groupId
    if (groupId && this.#brain.store.groups.get(groupId)?.paused) return this.#leaveToPerson(topicId)
    for (const [rootRunId, intents] of this.#chains(topicId)) {
      const { store } = this.#brain
      // Others of the same work still go on, and all results together are worth more.
      if (intents.some(({ dispatchedRunId }) => dispatchedRunId !== null) || this.#hasLive(topicId, rootRunId)) continue
      const { used = 0, ...ledger } = store.continuationLedgers.get(rootRunId) ?? {}
      if (used >= MAX_ROUNDS) {
        const [first] = intents
        if (first) {
          const { botId, runId } = first
          store.audit.append({ botId, runId, kind: 'execution.continuation.limited', detail: { conversationId: topicId, used } })
          noticesOf(this.#brain).tell({
            id: randomUUID(), conversationId: topicId, botId, runId: rootRunId, createdAt: new Date().toISOString(), kind: 'continuation_stopped', reasonCode: 'round_limit', used,
          })
        }
        this.#leaveToPerson(topicId)
        return
      }
      store.continuationLedgers.save({ idleTodo: 0, idleParent: 0, idleSummary: 0, ...ledger, rootRunId, used: used + 1 })
      if (!this.#start(intents)) this.#forget(rootRunId)
    }
  }

  #hasLive(topicId: string, rootRunId: string): boolean {
    return this.#brain.store.childTasks.liveOf(rootRunId).some(({ conversationId }) => conversationId === topicId)
  }

  /** Lets the Bot go on with what its tasks brought. */
  #start(intents: readonly ContinuationIntent[]): Run | undefined {
    const { store } = this.#brain
    const [first] = intents
    const bot = first && store.bots.get(first.botId)
    const topic = first && store.topics.get(first.conversationId)
    const tasks = this.#tasksOf(intents)
    if (!first || !bot || bot.archivedAt || !topic || topic.archivedAt || tasks.length === 0) return undefined
    try {
      return store.database.transaction(() => {
        const run = startReply(this.#brain, {
          bot, topicId: topic.id, text: words.ended(tasks),
          cause: { parentRunId: first.runId, automatic: true, triggerKey: `${CONTINUATION_PREFIX}${first.id}:${first.taskVersion}` },
        })
        store.continuationIntents.dispatched(first.rootRunId, batchOf(intents), run.id)
        return run
      })
    } catch (error) {
      if (!(error instanceof RpcError)) logFault(this.#brain, { module: 'execution', event: 'continuation_failed' }, error)
      return undefined
    }
  }

  /** From its start on a run has the results in its session, and can be resumed itself. */
  #taken({ id, topicId }: Run): void {
    this.#working.set(topicId, id)
    if (!this.#brain.store.runs.get(id)?.triggerKey?.startsWith(CONTINUATION_PREFIX)) return
    for (const [rootRunId, intents] of this.#chains(topicId)) {
      this.#brain.store.continuationIntents.consume(rootRunId, batchOf(intents.filter(({ dispatchedRunId }) => dispatchedRunId === id)))
    }
  }

  #leaveToPerson(topicId: string): void {
    this.#automatic.delete(topicId)
    this.#tell(topicId)
  }

  #tell(conversationId: string): void {
    this.#brain.emit('continuations.pending', { conversationId, count: this.#automatic.has(conversationId) ? 0 : this.#chains(conversationId).size })
  }

  #forget(rootRunId: string): void {
    this.#brain.store.continuationIntents.release(rootRunId)
    this.#brain.store.continuationLedgers.release(rootRunId)
  }

  /** By their root. */
  #chains(topicId: string): Map<string, ContinuationIntent[]> {
    return Map.groupBy(this.#brain.store.continuationIntents.page(topicId, { limit: 200 }), ({ rootRunId }) => rootRunId)
  }

  #tasksOf(intents: readonly ContinuationIntent[]): TaskSummary[] {
    return intents.flatMap(({ subjectId }) => this.#brain.store.childTasks.get(subjectId)?.summary ?? []).filter(({ deletedAt }) => !deletedAt)
  }
}

const batchOf = (intents: readonly ContinuationIntent[]) => intents.map(({ subjectId, taskVersion }) => ({ subjectId, version: taskVersion ?? 0 }))
