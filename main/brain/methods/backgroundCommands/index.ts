/*
 * Lets a client follow and control a Bot's background commands through one shared service. Their
 * output is not kept there but read from the end of the log file.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as commandsOf } from '../../services/commands/index.ts'
import { readLogEnd } from '../../services/commands/readLog.ts'
import { defineMethods } from '../handlers.ts'

const MAX_OUTPUT = 20_000

export const methods = defineMethods((brain) => {
  const { background } = commandsOf(brain)
  return {
    'backgroundCommands.list': ({ botId, limit, conversationId }) => background.list(botId, limit, conversationId),
    'backgroundCommands.page': (query) => background.page(query),
    'backgroundCommands.stop': ({ botId, id }) => background.stop(botId, id, 'user'),
    'backgroundCommands.continue': ({ botId, id }) => background.continue(botId, id),
    'backgroundCommands.output': async ({ botId, id }) => {
      const text = await readLogEnd(background.record(botId, id).logPath, MAX_OUTPUT)
      // Masking can lengthen the text, so it is cut again to the limit, and only after masking,
      // lest this cut split a secret and hide it from `redact`. Empty output becomes `null`.
      return { text: text === undefined ? null : brain.store.redact(text).slice(-MAX_OUTPUT) || null }
    },
    'backgroundCommands.open': ({ botId, id, port }) => {
      const { ports } = background.get(botId, id)
      // Without a port it is enough that the command has one. With ports `[3000]`, a request for
      // 4000 is refused as `unknown_port`.
      if (port === undefined ? ports.length === 0 : !ports.includes(port)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_port')
      throw new RpcError(RpcErrorCodes.unsupported, 'bot_browser_unavailable')
    },
  }
})
