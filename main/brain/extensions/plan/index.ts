/*
 * Decides, whenever the model is about to stop, whether the run goes on. Tool results tell it
 * beforehand whether the Bot touched its plan or asked for a pause; a pause ends the run with the
 * turn. Otherwise open items lead to another round until the plan stands still or the rounds are
 * used up. What came of it is recorded on the reply's message.
 */
import type { ExecutionStall } from '#contract/execution/todo.ts'

import { services as executionOf } from '../../services/execution/index.ts'
import { isOpen, scopeOf } from '../../services/execution/plans.ts'
import { isLive } from '../../services/execution/subtasks.ts'
import { PauseDetails } from '../../tools/pause.ts'
import { plan as words } from '../../words/plan.ts'
import { tasks as taskWords } from '../../words/tasks.ts'
import { defineExtension } from '../extension.ts'

/** So often a run goes on with its plan by itself. */
const MAX_ROUNDS = 10

/** Keeps a Bot at its plan until that is done or the Bot says why it stops. */
export const extensions = defineExtension((api, brain, run) => {
  const { store } = brain
  const { plans } = executionOf(brain)
  const { outlet, request } = run
  const scope = scopeOf(run)
  let hasPlanned = false
  let isPaused = false
  let rounds = 0
  /** The plan when the Bot was last asked to go on. */
  let before: number | undefined

  const record = (facts: Parameters<typeof store.messages.record>[1]): void => {
    if (outlet.messageId) store.messages.record(outlet.messageId, facts)
  }
  // The position counts from one: if the second of three items is the first open one, `index` is
  // 2.
  const stall = (reason: ExecutionStall['reason'], items: ReturnType<typeof plans.read>['items']): void => {
    const index = items.findIndex(isOpen)
    const title = items[index]?.title.slice(0, 250) ?? ''
    record({ executionPause: { reason, stall: { reason, index: index + 1, title } } })
  }

  api.on('tool_execution_end', ({ call, result }) => {
    if (result.isError) return
    if (call.name === 'todo_update') hasPlanned = true
    if (!(result.details instanceof PauseDetails)) return
    isPaused = true
    store.audit.append({ botId: request.bot.id, runId: run.id, kind: 'execution.todo.paused', detail: { conversationId: request.topicId, toolCallId: call.id, reasonCode: result.details.pause.reason } })
    // The round trip through JSON leaves plain data, without undefined properties.
    record({ executionPause: JSON.parse(JSON.stringify(result.details.pause)) })
  })
  api.on('turn_end', () => {
    if (isPaused) run.finish('stop')
  })
  api.on('agent_before_settle', ({ stopReason, continueWith }) => {
    // A reply that was cut off, or that another extension already continues, is not judged here.
    if (stopReason !== 'stop' || continueWith !== undefined) return undefined
    const hasTasks = store.childTasks.list(scope).items.some((task) => task.parentRunId === run.id && isLive(task))
    // Nobody would wake a task for those that it started.
    if (hasTasks) return request.kind === 'subtask' && rounds++ < MAX_ROUNDS ? { continueWith: taskWords.stillLive } : undefined
    const { items, version } = store.todos.get(scope)
    const open = items.filter(isOpen).length
    if (!hasPlanned || open === 0 || store.executionSettings.forRuns(scope).mode === 'plan') return undefined
    // `before` is undefined at first, so the first round is never taken for a standstill. If the
    // Bot is sent on at version 5 and stops again at version 5, that is `no_progress`; at version
    // 6 it gets another round.
    if (version === before || rounds === MAX_ROUNDS) {
      stall(version === before ? 'no_progress' : 'round_limit', items)
      return undefined
    }
    before = version
    rounds++
    return { continueWith: words.goOn(open) }
  })
  api.on('agent_settled', () => {
    const { items } = store.todos.get(scope)
    if (items.length > 0) record({ planAtEnd: { open: items.filter(isOpen).length, total: items.length } })
  })
})
