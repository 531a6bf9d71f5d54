/*
 * Gets stopped or failed runs going again and answers with the id of the run that carries on. A
 * resumed run goes to the recovery service, unless its budget is raised and it is a workflow step:
 * then the workflow has to do it. A retry is routed by its source, and for group and child tasks
 * the failed run must still match the task.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as executionOf } from '../../services/execution/index.ts'
import { services as groupPlansOf } from '../../services/groupPlans/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const { recovery, subtasks } = executionOf(brain)
  return {
    'runs.resume': async ({ botId, conversationId, runId, raiseBudget }) => {
      const run = { botId, conversationId, runId }
      // A plain resume doesn't depend on the task, so it is looked up for a raised budget only.
      const taskId = raiseBudget ? store.runs.get(runId)?.taskId : undefined
      const step = taskId ? store.groupHandoffs.get(taskId)?.spec.workflowStep : undefined
      if (step) return { runId: await groupPlansOf(brain).workflows.raiseBudget(step.workflowRunId, runId) }
      return { runId: raiseBudget ? recovery.raiseBudget(run) : recovery.resume(run) }
    },
    'runs.retry': async (request) => {
      const { source, botId, conversationId, failedRunId: runId } = request
      if (source === 'dm') return { runId: recovery.retry({ botId, conversationId, runId }, request) }
      if (source === 'group') {
        // The run must belong to the very task that the caller saw; an unknown run is refused the
        // same way.
        if (store.runs.get(runId)?.taskId !== request.taskId) throw new RpcError(RpcErrorCodes.busy, 'task_changed')
        // Comes before the reopening, so that a retry that throws leaves the assignment as it was.
        const started = recovery.retry({ botId, conversationId, runId }, request)
        // The coordinator heard of the failure, and is to hear how it ends now.
        store.groupAssignments.reopen(request.taskId)
        return { runId: started, threadId: conversationId }
      }
      const task = store.childTasks.get(request.taskId)?.summary
      // The task must be this Bot's and still point to the failed run. If another run has taken
      // its place, or the task is gone, nothing is started.
      if (task?.botId !== botId || task.runId !== runId) throw new RpcError(RpcErrorCodes.busy, 'task_changed')
      return { runId: (await subtasks.resume(task.id, request)).id }
    },
  }
})
