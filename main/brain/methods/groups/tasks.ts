import type { GroupTask } from '#contract/groups/task.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { liveMessage } from '../../engine/liveMessage.ts'
import { isUsable } from '../../engine/runModel.ts'
import { checkpointOf } from '../../services/execution/checkpoint.ts'
import { briefOf } from '../../services/groupPlans/brief.ts'
import { services as groupsOf } from '../../services/groups/index.ts'
import { tellTask } from '../../services/groups/taskNews.ts'
import { defineMethods } from '../handlers.ts'

const DEFAULT_PAGE = 50

export const methods = defineMethods((brain) => {
  const { store } = brain
  const taskOf = ({ groupId, taskId }: { groupId: string; taskId: string }): GroupTask => {
    const task = store.groupTasks.get(taskId)
    if (task?.groupId !== groupId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
    return task
  }
  return {
    'groups.tasks': ({ groupId, ...page }) => store.groupTasks.list(groupId, page),
    'groups.tasks.summary': (query) => store.groupTasks.summary(query),
    'groups.tasks.brief': (task) => briefOf(brain, taskOf(task)),
    'groups.tasks.history': ({ before, limit = DEFAULT_PAGE, ...task }) => {
      const messages = store.messages.list(taskOf(task).threadConversationId, { before, limit }).map((message) => liveMessage(brain, message))
      return { messages, nextBefore: messages.length === limit ? messages[0]?.id ?? null : null }
    },
    'groups.tasks.execution': ({ before, limit = DEFAULT_PAGE, ...named }) => {
      const { id, assigneeBotId: botId, threadConversationId: conversationId } = taskOf(named)
      const page = store.childTasks.list({ botId, conversationId }, { before, limit })
      const runId = store.runs.latestForTask(id)?.id
      const last = runId === undefined ? undefined : store.toolJournal.latest(runId)
      return {
        ...page,
        checkpoint: last ? checkpointOf(last) : null,
        resultMessageId: store.taskResults.resultId(id) ?? null,
      }
    },
    'groups.execution.tasks': ({ groupId, before, limit = DEFAULT_PAGE }) => store.childTasks.listForGroup(groupId, { before, limit }),
    'groups.taskModel.set': ({ taskId, override }) => {
      const task = store.groupTasks.get(taskId)
      if (!task) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_task')
      if (override && !isUsable(brain, { thinkingLevel: 'off', ...override })) throw new RpcError(RpcErrorCodes.invalidParams, 'model_override_unavailable')
      store.groupTasks.setTaskModel(taskId, override)
      return tellTask(brain, taskId) ?? task
    },
    'groups.tasks.resolve': ({ status, summary, resultMessageId, confirmed: _confirmed, ...task }) =>
      groupsOf(brain).assignments.resolve(taskOf(task), { status, summary, resultMessageId }),
  }
})
