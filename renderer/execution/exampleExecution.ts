/*
 * Builds an in-memory brain and returns it with its connected peer, so that the execution views
 * can be fed through ordinary calls and events. The small builders make records with predictable
 * ids and times, and exampleExecution answers from them. Settings, plan and archived plans are
 * state: a change replaces or empties them, and later reads see it. The given tasks and commands
 * stay as they were passed in; cancelling, retrying or stopping one answers with or emits an
 * altered copy.
 */
import type { Message } from '#contract/chat/message.ts'
import type { BackgroundCommand } from '#contract/execution/backgroundCommand.ts'
import type { ArchivedPlan } from '#contract/execution/collectionMethods.ts'
import { DEFAULT_EXECUTION_LIMITS, type ExecutionSettings } from '#contract/execution/limits.ts'
import type { ExecutionMode } from '#contract/execution/mode.ts'
import type { TaskSummary } from '#contract/execution/task.ts'
import type { TodoItem, TodoPlan } from '#contract/execution/todo.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { exampleReceipt } from '../messages/receipts/exampleReceipt.ts'

/**
 * Pads the number to twelve digits, so id(5) ends in 000000000005. The callers keep apart by
 * offset: tasks start at 100, their runs at 200, commands at 300, history messages at 600 and the
 * archived plan is 700. An index of 100 or more would reach into the next range.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
/**
 * Date.UTC counts months from zero, so the 2 means March. at(4) is 08:04 UTC, and a minute of 60
 * would roll over to 09:00.
 */
const at = (minute: number): string => new Date(Date.UTC(2026, 2, 4, 8, minute)).toISOString()

/**
 * The records below take their Bot and conversation from here, and the gallery asks for the same
 * pair.
 */
export const exampleScope = { botId: id(1), conversationId: id(2) }

export const exampleStep = (index: number, title: string, status: TodoItem['status'] = 'pending'): TodoItem => ({ id: `step-${index}`, title, status })

/**
 * The index sets id, run and times together: index 2 gives id(102), run id(202) and at(2). As
 * facts are spread last, they win over every default, even over the id.
 */
export const exampleTask = (index: number, title: string, facts: Partial<TaskSummary> = {}): TaskSummary => ({
  ...exampleScope, id: id(100 + index), parentTaskId: null, rootRunId: id(3), parentRunId: id(3), sourceToolCallId: 'spawn', runId: id(200 + index), title, status: 'running', version: 1,
  createdAt: at(index), updatedAt: at(index), result: null, resultTruncated: false, needsVerification: false, ...facts,
})

/** The reply in which the Bot set out to do it all. */
export const exampleReply: Message = {
  id: id(4), conversationId: exampleScope.conversationId, botId: exampleScope.botId, role: 'assistant', content: '', status: 'done', errorCode: null, usage: null, runId: id(3),
  tools: [{ id: id(5), toolCallId: 'spawn', tool: 'task_spawn', summary: '', status: 'done', exitCode: null, durationMs: 5, createdAt: at(0), finishedAt: at(0) }],
  createdAt: at(0), updatedAt: at(0),
}

/**
 * Commands belong to run id(3), the run of exampleReply, and start at the minute of their index.
 * Facts override the defaults here too.
 */
export const exampleCommand = (index: number, command: string, facts: Partial<BackgroundCommand> = {}): BackgroundCommand => ({
  ...exampleScope, id: id(300 + index), groupId: null, runId: id(3), toolCallId: `call-${index}`, command, status: 'running', stopReason: null, exitCode: null,
  ports: [], portsVisible: true, startedAt: at(index), endedAt: null, ...facts,
})

export interface ExampleWork {
  mode?: ExecutionMode
  goal?: string
  steps?: readonly TodoItem[]
  tasks?: readonly TaskSummary[]
  commands?: readonly BackgroundCommand[]
}

/** A brain whose Bot has this to do. */
export function exampleExecution({ mode: firstMode = 'execute', goal = '', steps = [], tasks = [], commands = [] }: ExampleWork) {
  const [peer, brain] = connectedPeers(Methods, Events)
  // The handlers share this object and replace its fields instead of changing the records in
  // place, so a record that was handed out earlier keeps its version. Settings start at version 0,
  // the plan at 1.
  const now = {
    settings: { ...exampleScope, mode: firstMode, limits: DEFAULT_EXECUTION_LIMITS, version: 0, updatedAt: null } satisfies ExecutionSettings as ExecutionSettings,
    plan: { ...exampleScope, goal, items: [...steps], source: { runId: id(3), messageId: id(4), toolCallId: 'todo' }, version: 1, updatedAt: at(0) } satisfies TodoPlan as TodoPlan,
  }
  // Handlers that get a task id look it up here, so an unknown id fails the call with
  // invalidParams before anything is emitted.
  const taskOf = (taskId: string): TaskSummary => {
    const task = tasks.find((candidate) => candidate.id === taskId)
    if (!task) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
    return task
  }
  brain.handle('execution.get', () => now.settings)
  // The assignment's value is also the answer, so the caller gets the settings with the raised
  // version.
  brain.handle('execution.set', ({ mode }) => (now.settings = { ...now.settings, mode, version: now.settings.version + 1 }))
  brain.handle('execution.todo.get', () => now.plan)
  brain.handle('execution.todo.set', ({ expectedVersion, items }) => {
    // A write must name the version it was based on. With the plan at 1, a write that expects 1
    // makes it 2; a second one that still expects 1 is refused and leaves the plan alone.
    if (expectedVersion !== now.plan.version) throw new RpcError(RpcErrorCodes.busy, 'execution_changed')
    return (now.plan = { ...now.plan, items, version: expectedVersion + 1 })
  })
  brain.handle('execution.tasks.list', ({ archived: isArchived }) => ({ items: isArchived ? [] : [...tasks], nextBefore: null }))
  brain.handle('execution.tasks.message', ({ taskId }) => ({ task: taskOf(taskId), delivery: 'delivered' }))
  brain.handle('execution.tasks.cancel', ({ taskId }) => {
    const task = taskOf(taskId)
    // The version is counted from the given task, which doesn't change: a task at version 1 is
    // announced as 2, however often it is cancelled.
    brain.emit('execution.task.changed', { ...task, status: 'aborted', version: task.version + 1 })
    return { ok: true }
  })
  brain.handle('execution.tasks.history', ({ taskId }) => ({
    messages: [['user', 'Look at every sign-in page.'], ['assistant', 'There are **four**.']].map(([role, content], index) => ({
      id: id(600 + index), conversationId: taskId, botId: exampleScope.botId, role: role === 'user' ? 'user' as const : 'assistant' as const, content: content ?? '',
      status: 'done' as const, errorCode: null, usage: null, runId: null, createdAt: at(index), updatedAt: at(index),
    })),
    nextBefore: null,
  }))
  // One object serves both the budget call and the task details, so the two agree. Only childTasks
  // depends on the work that was passed in.
  const budget = {
    rootRunId: id(3), limits: DEFAULT_EXECUTION_LIMITS, activeMillis: 95_000, tools: 42, requests: 12, childTasks: tasks.length, activeChildren: 0, maxDepth: 1,
    observedTokens: 80_000, knownCostUsd: 0.42, unknownUsageRequests: 0, unknownCostRequests: 2, exhaustedReason: null, version: 1,
  }
  brain.handle('execution.budget.get', () => budget)
  brain.handle('execution.tasks.get', ({ taskId }) => ({
    task: taskOf(taskId), budget, checkpoint: {
      runId: id(200), toolCallId: 'call', tool: 'read_file', phase: 'settled', outcome: 'done', sideEffectsPossible: false, summary: 'src/login.ts', updatedAt: at(2),
    },
  }))
  brain.handle('runs.receipt', ({ runId }) => ({ ...exampleReceipt, runId }))
  brain.handle('runs.retry', (request) => {
    // Only a retry from a subtask names a task to announce as running. Other sources just get the
    // run id.
    const task = request.source === 'subtask' ? taskOf(request.taskId) : undefined
    if (task) brain.emit('execution.task.changed', { ...task, status: 'running', version: task.version + 1 })
    return { runId: id(201) }
  })
  const archived: ArchivedPlan[] = []
  brain.handle('execution.plans.archived', () => ({ items: [...archived], nextBefore: null }))
  brain.handle('execution.collection.change', ({ kind, action, id: planId }) => {
    // Read before the list may be emptied below, since a restore still needs its goal and items.
    const [kept] = archived
    // Must come before now.plan is replaced, or the archive would keep an empty plan.
    if (kind === 'plan' && action === 'archive') archived.push({ ...now.plan, id: id(700), archivedAt: at(59) })
    if (kind === 'plan' && planId !== undefined) archived.length = 0
    // The plan is emptied first and refilled only by a restore; spreading false adds nothing. The
    // version rises either way: archiving version 1 leaves an empty plan at 2, and restoring it
    // gives the old steps at 3.
    now.plan = { ...now.plan, goal: '', items: [], ...(action === 'restore' && { goal: kept?.goal ?? '', items: kept?.items ?? [] }), version: now.plan.version + 1 }
    brain.emit('execution.todo.changed', now.plan)
    brain.emit('execution.collection.changed', exampleScope)
    return { ok: true }
  })
  brain.handle('backgroundCommands.list', () => [...commands])
  brain.handle('backgroundCommands.output', () => ({ text: Array.from({ length: 40 }, (_, line) => `GET /page/${line} 200 in ${(line * 7) % 31} ms`).join('\n') }))
  brain.handle('backgroundCommands.stop', (wanted) => {
    const command = commands.find((candidate) => candidate.id === wanted.id)
    if (!command) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_command')
    return { ...command, status: 'stopped', stopReason: 'user', ports: [], endedAt: at(59) }
  })
  return { peer, brain }
}
