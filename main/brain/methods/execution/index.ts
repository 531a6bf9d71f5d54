/*
 * Reads and changes the execution settings and the plan of a conversation, and answers or
 * dismisses its questions. Changes carry the version the caller last saw; if the store or the
 * plans service yields nothing for it, the caller gets a busy error and should read again. Scopes
 * are checked by known before a write, but not for reading.
 */
import type { ExecutionScope } from '#contract/execution/limits.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as executionOf } from '../../services/execution/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const { plans, questions } = executionOf(brain)
  const known = ({ botId, conversationId }: ExecutionScope): ExecutionScope => {
    const topic = store.topics.get(conversationId)
    // A topic without a Bot of its own accepts any botId, while one with a Bot accepts just that
    // one.
    if (!topic || (topic.botId && topic.botId !== botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
    return { botId, conversationId }
  }
  return {
    'execution.get': (scope) => {
      const own = store.executionSettings.get(scope)
      // A group has one setting for all its topics and members.
      const groupId = store.topics.get(scope.conversationId)?.groupId
      // Outside a group the settings of the scope stand alone. Inside one, mode, limits, version
      // and updatedAt are replaced by those of the group, and the rest stays.
      if (!groupId) return own
      const { mode, limits, version, updatedAt } = store.groupExecution.get(groupId)
      return { ...own, mode, limits, version, updatedAt }
    },
    'execution.set': ({ expectedVersion, mode, limits, ...scope }) => {
      // Limits are passed only when given, so leaving them out is not the same as sending an empty
      // value.
      const settings = store.executionSettings.set(known(scope), expectedVersion, { mode, ...(limits && { limits }) })
      if (!settings) throw new RpcError(RpcErrorCodes.busy, 'execution_changed')
      brain.emit('execution.changed', settings)
      return settings
    },
    'execution.todo.get': (scope) => store.todos.get(scope),
    'execution.todo.set': ({ expectedVersion, goal, items, ...scope }) => {
      // No event is sent from here for a changed plan, unlike for changed settings above.
      const plan = plans.set(known(scope), { expectedVersion, goal, items })
      if (!plan) throw new RpcError(RpcErrorCodes.busy, 'execution_changed')
      return plan
    },
    'execution.question.answer': ({ messageId, reply }) => {
      questions.answer(messageId, reply)
      return { ok: true }
    },
    'execution.question.dismiss': ({ messageId }) => {
      questions.dismiss(messageId)
      return { ok: true }
    },
  }
})
