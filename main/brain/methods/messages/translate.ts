import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { translation } from '../../words/translation.ts'
import { defineMethods } from '../handlers.ts'
import { askModel } from './askModel.ts'

export const methods = defineMethods((brain) => ({
  'messages.translate': async ({ conversationId, messageId, language }, { signal }) => {
    const message = brain.store.messages.get(messageId)
    if (message?.conversationId !== conversationId || !message.content.trim()) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_message')
    const { content: text, botId } = message
    const instructions = `${translation.instructions[language]} ${translation.rules}`
    return { language, text: await askModel(brain, { conversationId, botId, instructions, text }, signal) }
  },
}))
