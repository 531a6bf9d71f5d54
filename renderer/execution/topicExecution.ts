/*
 * Keeps the state of one bot in one conversation in step with the brain, and sends changes back to
 * it. `follow` subscribes to events and starts `read`; answers and events end in the same private
 * methods, which compare versions for settings, plan and tasks, so the two may arrive in either
 * order. Commands are not compared by version, so the ids that events told are noted instead.
 * `read` and `readEarlier` share one abort controller, and a new `read` cancels whatever still
 * runs under the old one. Changes wait in a queue, because each must name the version that the one
 * before it left.
 */
import { useEffect, useMemo } from 'react'

import type { BackgroundCommand } from '#contract/execution/backgroundCommand.ts'
import type { ExecutionScope, ExecutionSettings } from '#contract/execution/limits.ts'
import type { ExecutionMode } from '#contract/execution/mode.ts'
import type { TaskSummary } from '#contract/execution/task.ts'
import type { TodoItem, TodoPlan } from '#contract/execution/todo.ts'

import { type BrainPeer, isDisconnected, requirePeer, useRpc } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'
import { compareText } from '../common/compareText.ts'

const LIMIT_MS = 10_000
const PAGE = 25
/**
 * Caps the tasks that are shown; the map behind them keeps the rest.
 */
export const MAX_TASKS = 100
const MAX_COMMANDS = 200

export interface ExecutionState {
  settings?: ExecutionSettings
  plan?: TodoPlan
  /** Newest first. */
  tasks: readonly TaskSummary[]
  /** Where earlier tasks go on. */
  earlier: string | null
  /** Newest first. */
  commands: readonly BackgroundCommand[]
  /** The subtask that is shown by itself. */
  selected?: string | undefined
  /**
   * Covers `read` and `readEarlier` alike. It stays true after a disconnection, until a later
   * reading ends.
   */
  loading: boolean
  /**
   * One slot for both kinds: a new `read` clears either, while a change that succeeds clears just
   * 'change'.
   */
  error?: 'read' | 'change' | undefined
}

/** What one Bot does in one topic: its plan, its subtasks and the commands that it left running. */
export class TopicExecution extends Store<ExecutionState> {
  readonly scope: ExecutionScope
  #peer: BrainPeer | undefined
  /**
   * Replaced by each `read`. An aborted signal means that a newer reading has begun or that the
   * peer is no longer followed.
   */
  #reading = new AbortController()
  /** The newest of each that was heard of, with those that were put away, which an older page may still name. */
  readonly #tasks = new Map<string, TaskSummary>()
  readonly #commands = new Map<string, BackgroundCommand>()
  /** What events told since the commands were asked for is newer than the answer. */
  readonly #toldCommands = new Set<string>()
  /**
   * The end of the queue of changes. It never rejects, since each link catches its own error, so a
   * failed change does not block the next.
   */
  #lastChange: Promise<void> = Promise.resolve()

  constructor(scope: ExecutionScope) {
    // Loading from the start, so that the empty lists are not taken for the result of a reading.
    super({ tasks: [], earlier: null, commands: [], loading: true })
    this.scope = scope
  }

  /** Follows what that brain tells until the returned function is called; what is shown stays for the next one. */
  follow(peer: BrainPeer): () => void {
    this.#peer = peer
    const isHere = (of: { botId: string; conversationId: string | null }): boolean =>
      of.botId === this.scope.botId && of.conversationId === this.scope.conversationId
    const subscriptions = [
      peer.on('execution.changed', (settings) => isHere(settings) && this.#takeSettings(settings)),
      peer.on('execution.todo.changed', (plan) => isHere(plan) && this.#takePlan(plan)),
      peer.on('execution.task.changed', (task) => isHere(task) && this.#takeTasks([task])),
      peer.on('backgroundCommands.changed', (command) => isHere(command) && this.takeCommand(command)),
    ]
    // Comes after the subscriptions, so that a change made while the answers are on their way is
    // still heard.
    void this.read()
    // To be called before another peer is followed: it aborts whichever reading is current and
    // clears whichever peer is set.
    return () => {
      this.#reading.abort()
      this.#peer = undefined
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }

  readonly read = async (): Promise<void> => {
    const peer = this.#peer
    if (!peer) return
    this.#reading.abort()
    const { signal } = (this.#reading = new AbortController())
    const limits = { signal, timeoutMs: LIMIT_MS }
    // Has to happen before the calls go out. From here on, a command told by an event wins over
    // the list that is being asked for.
    this.#toldCommands.clear()
    this.patch({ loading: true, error: undefined })
    try {
      const [settings, plan, page, commands] = await Promise.all([
        peer.call('execution.get', this.scope, limits),
        peer.call('execution.todo.get', this.scope, limits),
        peer.call('execution.tasks.list', { ...this.scope, limit: PAGE }, limits),
        peer.call('backgroundCommands.list', { ...this.scope, limit: 50 }, limits),
      ])
      // An overtaken reading must neither write its answers nor end `loading`, which now belongs
      // to the newer one.
      if (signal.aborted) return
      this.#takeSettings(settings)
      this.#takePlan(plan)
      this.#takeTasks(page.items)
      this.#takeCommands(commands.filter(({ id }) => !this.#toldCommands.has(id)))
      this.patch({ earlier: page.nextBefore, loading: false })
    } catch (error) {
      // A lost connection is not reported as an error: `loading` stays true, and following the
      // next peer reads afresh.
      if (!signal.aborted && !isDisconnected(error)) this.patch({ loading: false, error: 'read' })
    }
  }

  readonly readEarlier = async (): Promise<void> => {
    const { earlier, loading } = this.getSnapshot()
    // Refusing while `loading` keeps two requests from using the same cursor, and keeps a page
    // from being asked for in the middle of a full reading.
    if (!this.#peer || earlier === null || loading) return
    // Borrows the controller of the last `read`, so a new `read` cancels this page. Otherwise its
    // cursor could overwrite the one that the new reading set.
    const { signal } = this.#reading
    this.patch({ loading: true })
    try {
      const page = await this.#peer.call('execution.tasks.list', { ...this.scope, before: earlier, limit: PAGE }, { signal, timeoutMs: LIMIT_MS })
      if (signal.aborted) return
      this.#takeTasks(page.items)
      this.patch({ earlier: page.nextBefore, loading: false })
    } catch (error) {
      if (!signal.aborted && !isDisconnected(error)) this.patch({ loading: false, error: 'read' })
    }
  }

  readonly changeMode = (mode: ExecutionMode): Promise<void> =>
    this.#change(async (peer) => {
      const { settings } = this.getSnapshot()
      // The answer is taken at once, so that the next change in the queue names its version.
      if (settings) this.#takeSettings(await peer.call('execution.set', { ...this.scope, expectedVersion: settings.version, mode }, { timeoutMs: LIMIT_MS }))
    })

  readonly changeStep = (id: string, status: TodoItem['status']): Promise<void> =>
    this.#change(async (peer) => {
      // Sends the goal and the whole list of steps with one status replaced, under the version of
      // the plan it was given. Without a plan nothing is sent.
      const set = async (plan: TodoPlan | undefined): Promise<void> => {
        if (!plan) return
        const items = plan.items.map((item) => (item.id === id ? { ...item, status } : item))
        this.#takePlan(await peer.call('execution.todo.set', { ...this.scope, expectedVersion: plan.version, goal: plan.goal, items }, { timeoutMs: LIMIT_MS }))
      }
      // Read when the change's turn comes, not when it was requested, so it holds the result of
      // the change before it.
      const { plan: shown } = this.getSnapshot()
      try {
        await set(shown)
      } catch (error) {
        // The Bot may have changed its plan at the same moment.
        const newer = await peer.call('execution.todo.get', this.scope, { timeoutMs: LIMIT_MS })
        this.#takePlan(newer)
        // Without a newer plan, a change made elsewhere was not the cause, so the first error
        // stands. Example: version 4 is shown and refused; if 5 is read, the step is set once more
        // on top of 5, but if 4 is read again, the error is thrown. A second refusal is not tried
        // again.
        if (newer.version <= (shown?.version ?? 0)) throw error
        await set(newer)
      }
    })

  readonly select = (taskId: string | undefined): void => this.patch({ selected: taskId })

  readonly takeCommand = (command: BackgroundCommand): void => {
    // Noted so that a list still on its way cannot put back an older state of this command.
    this.#toldCommands.add(command.id)
    this.#takeCommands([command])
  }

  /** One after the other, as each names the version that the one before it made. */
  #change(change: (peer: BrainPeer) => Promise<void>): Promise<void> {
    this.#lastChange = this.#lastChange.then(async () => {
      try {
        await change(requirePeer(this.#peer))
        // Leaves a 'read' error alone, as a successful change says nothing about the reading.
        if (this.getSnapshot().error === 'change') this.patch({ error: undefined })
      } catch {
        this.patch({ error: 'change' })
      }
    })
    return this.#lastChange
  }

  #takeSettings(settings: ExecutionSettings): void {
    // An equal version is accepted, so a repeated answer does no harm; a lower one is a late
    // answer and is dropped.
    if (settings.version >= (this.getSnapshot().settings?.version ?? 0)) this.patch({ settings })
  }

  #takePlan(plan: TodoPlan): void {
    if (plan.version >= (this.getSnapshot().plan?.version ?? 0)) this.patch({ plan })
  }

  #takeTasks(tasks: readonly TaskSummary[]): void {
    for (const task of tasks) {
      // Tasks that were archived or deleted stay in the map with their version. A late page that
      // names a lower version therefore cannot bring them back.
      if (task.version >= (this.#tasks.get(task.id)?.version ?? 0)) this.#tasks.set(task.id, task)
    }
    const shown = [...this.#tasks.values()].filter(({ archivedAt, deletedAt }) => !archivedAt && !deletedAt)
    // Newest first, before the cut, so that the oldest fall out.
    this.patch({ tasks: shown.sort((one, other) => compareText(other.createdAt, one.createdAt)).slice(0, MAX_TASKS) })
  }

  #takeCommands(commands: readonly BackgroundCommand[]): void {
    for (const command of commands) this.#commands.set(command.id, command)
    // The id decides between commands that started at the same time, which keeps their order the
    // same from one call to the next.
    const newest = [...this.#commands.values()].sort((one, other) => compareText(other.startedAt, one.startedAt) || compareText(other.id, one.id))
    const ended = newest.filter(({ status }) => status !== 'running')
    // Running commands are never dropped; ended ones fill the places that are left, and the oldest
    // go first. With 210 commands, 30 of them running, 180 have ended: 200 - 210 + 180 = 170 of
    // those stay and 10 are deleted. With more than 200 running, the maximum with 0 drops every
    // ended one.
    for (const { id } of ended.slice(Math.max(0, MAX_COMMANDS - newest.length + ended.length))) this.#commands.delete(id)
    this.patch({ commands: newest.filter(({ id }) => this.#commands.has(id)) })
  }
}

/** It has not ended yet. */
export const isTaskActive = ({ status }: Pick<TaskSummary, 'status'>): boolean => status === 'queued' || status === 'running' || status === 'stopping'

/** There is something to show. */
export const hasWork = ({ plan, tasks, commands }: ExecutionState): boolean =>
  tasks.length > 0 || commands.length > 0 || (plan !== undefined && (plan.items.length > 0 || plan.goal !== ''))

/** Nothing without a topic: a conversation that hasn't begun has no tasks. */
export function useTopicExecution(botId: string, conversationId: string | undefined): TopicExecution | undefined {
  const { peer } = useRpc()
  // A new scope gets a new store, so nothing of the former conversation carries over. A new peer
  // alone keeps the store and what it shows.
  const execution = useMemo(() => (conversationId === undefined ? undefined : new TopicExecution({ botId, conversationId })), [botId, conversationId])
  // The function that `follow` returns serves as the cleanup, so the old peer is let go before the
  // next one is followed.
  useEffect(() => peer && execution?.follow(peer), [peer, execution])
  return execution
}
