/*
 * Starts and cancels the compaction of a topic, and says whether to hint that it has become long.
 * The requestId of a start is what a later cancel must name.
 */
import { services as compactionOf } from '../../services/compaction/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const compaction = compactionOf(brain)
  return {
    'chat.compact': async ({ requestId, fork, ...topic }) => ({ conversationId: await compaction.compact(topic, requestId, fork) }),
    'chat.compact.cancel': ({ requestId }) => {
      compaction.cancel(requestId)
      return null
    },
    'chat.contextHint': async ({ dismiss, modelProvider, modelId, ...topic }) => {
      if (!dismiss) return { show: await compaction.isLong(topic) }
      // A model counts only with both provider and id; half a pair is passed on as undefined.
      compaction.dismissHint(topic, modelProvider && modelId ? { provider: modelProvider, id: modelId } : undefined)
      return { show: false }
    },
  }
})
