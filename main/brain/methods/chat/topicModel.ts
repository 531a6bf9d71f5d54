/*
 * Stores a model override for one topic and then tells the sidebar which conversation changed. All
 * checks come before the write, so a refused call changes nothing and sends no event.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'

import { isUsable } from '../../engine/runModel.ts'
import { defineMethods } from '../handlers.ts'

/** The model of one topic in place of its Bot's. */
export const methods = defineMethods((brain) => {
  const { store } = brain
  // The return type never lets the compiler treat topic as present after the check.
  const refuse = (reason: string): never => {
    throw new RpcError(RpcErrorCodes.invalidParams, reason)
  }
  return {
    'chat.topicModel.set': ({ conversationId, override }) => {
      const topic = store.topics.get(conversationId)
      // Threads and internal topics are answered as if they did not exist.
      if (!topic || topic.kind === 'thread' || store.topics.isInternal(conversationId)) return refuse('unknown_topic')
      const bot = topic.botId === null ? undefined : store.bots.get(topic.botId)
      if (bot?.kind === 'agent') return refuse('model_override_external_agent')
      // The level off fills in only when the override names none, as the override is spread after
      // it. Without an override there is nothing to check.
      if (override && !isUsable(brain, { thinkingLevel: 'off', ...override })) return refuse('model_override_unavailable')
      store.topics.setTopicModel(conversationId, override)
      brain.emit('sidebar.topicsChanged', { conversationKey: sidebarKeyOf(topic) })
      return { ok: true }
    },
  }
})
