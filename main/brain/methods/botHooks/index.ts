/*
 * Reads and replaces the hook configuration of a Bot, and tells clients of each replacement.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { bots, botHooks } = brain.store
  const read = (botId: string) => {
    if (!bots.get(botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    return { botId, config: botHooks.get(botId) }
  }
  return {
    'botHooks.get': ({ botId }) => read(botId),
    'botHooks.set': ({ botId, config }) => {
      // Called for its check alone: an unknown Bot throws here, before anything is written or
      // announced.
      read(botId)
      botHooks.set(botId, config)
      brain.emit('botHooks.changed', { botId })
      return read(botId)
    },
  }
})
