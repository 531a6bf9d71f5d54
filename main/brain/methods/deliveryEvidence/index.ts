/*
 * Lists the delivery evidence of a conversation and gets single pieces of it.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineMethods } from '../handlers.ts'

const DEFAULT_LIMIT = 20

export const methods = defineMethods((brain) => {
  const { deliveryEvidence } = brain.store
  return {
    'deliveryEvidence.list': ({ botId, conversationId, before, limit = DEFAULT_LIMIT }) => {
      const items = deliveryEvidence.list({ botId, conversationId }, { limit, ...(before && { before }) })
      // A page shorter than the limit is the last. A full one gives the id of its last item for
      // the next call.
      return { items, next: items.length === limit ? items.at(-1)?.id ?? null : null }
    },
    'deliveryEvidence.get': ({ botId, conversationId, id }) => {
      const found = deliveryEvidence.get(id)
      // Evidence from elsewhere is answered like an unknown id.
      if (found?.botId === botId && found.conversationId === conversationId) return found
      throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_evidence')
    },
  }
})
