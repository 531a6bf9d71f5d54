/*
 * Shows the child tasks of a conversation with their budget, last checkpoint and messages, and
 * lets the caller write to a task or cancel it. Calls about a single task go through taskOf, which
 * ties the task to the Bot and conversation in the request. Budgets are stored under a root run,
 * so they are looked up by that run and not by the task.
 */
import type { ExecutionScope } from '#contract/execution/limits.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { ChildTask } from '#store/execution/childTasksRepo.ts'

import { budgetRootOf } from '../../services/execution/budgetRoot.ts'
import { checkpointOf } from '../../services/execution/checkpoint.ts'
import { services as executionOf } from '../../services/execution/index.ts'
import { defineMethods } from '../handlers.ts'

const MAX_PAGE = 50

export const methods = defineMethods((brain) => {
  const { store } = brain
  const { subtasks } = executionOf(brain)
  const taskOf = ({ botId, conversationId, taskId }: ExecutionScope & { taskId: string }): ChildTask => {
    const task = store.childTasks.get(taskId)
    // A deleted task counts as unknown, even while its row is still there.
    const isHere = task?.summary.botId === botId && task.summary.conversationId === conversationId && !task.summary.deletedAt
    if (!isHere) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
    return task
  }
  return {
    'execution.budget.get': ({ runId, ...scope }) => {
      // Without a runId the first run the store lists for the scope is taken.
      const run = runId === undefined ? store.runs.list(scope, { limit: 1 })[0] : store.runs.get(runId)
      const isHere = run?.botId === scope.botId && run.conversationId === scope.conversationId
      // The budget belongs to the root that budgetRootOf finds for the run. A run from elsewhere,
      // no run and no budget all give null here, not an error.
      return (isHere && store.budgets.get(budgetRootOf(store, run))) || null
    },
    'execution.tasks.list': ({ archived, before, limit, ...scope }) => store.childTasks.list(scope, { archived, before, limit }),
    'execution.tasks.get': (scoped) => {
      const { summary: task } = taskOf(scoped)
      const budget = store.budgets.get(task.rootRunId)
      if (!budget) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
      // A task without a run has no tool journal to look in, so its checkpoint is null.
      const last = task.runId === null ? undefined : store.toolJournal.latest(task.runId)
      return { task, budget, checkpoint: last ? checkpointOf(last) : null }
    },
    'execution.tasks.history': ({ before, limit = MAX_PAGE, ...scoped }) => {
      // The messages of a task lie in a topic of its own. Until it has one, the history is empty.
      const { ownTopicId } = taskOf(scoped)
      const messages = ownTopicId === null ? [] : store.messages.list(ownTopicId, { before, limit })
      // The next page goes on before the first message of this one, not the last, because history
      // is read backwards in time.
      return { messages, nextBefore: messages.length === limit ? messages[0]?.id ?? null : null }
    },
    'execution.tasks.message': ({ requestId, message, ...scoped }) => subtasks.message(taskOf(scoped), requestId, message),
    'execution.tasks.cancel': (scoped) => {
      subtasks.cancel(taskOf(scoped).summary)
      return { ok: true }
    },
  }
})
