import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../../brain.ts'
import { chooseModel, isUsable, resolveModel, type RunModel } from '../../engine/runModel.ts'
import { translation } from '../../words/translation.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'messages.translate': async ({ conversationId, messageId, language }, { signal }) => {
    const message = brain.store.messages.get(messageId)
    if (message?.conversationId !== conversationId || !message.content.trim()) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_message')
    const { provider, id: model } = await modelOf(brain, conversationId, message.botId)
    const { streamModel } = await import('#platform/models/stream.ts')
    const instructions = `${translation.instructions[language]} ${translation.rules}`
    const request = {
      provider, model, messages: [{ role: 'system' as const, text: instructions }, userText(message.content)], signal: AbortSignal.any([signal, brain.stopping]),
    }
    let text = ''
    for await (const piece of streamModel(request)) if (piece.type === 'text') text += piece.text
    return { language, text }
  },
}))

/** The one that the conversation's Bot answers with. */
async function modelOf(brain: Brain, conversationId: string, authorId: string | null | undefined): Promise<RunModel> {
  const { store } = brain
  const botId = authorId ?? store.topics.get(conversationId)?.botId
  const bot = botId ? store.bots.get(botId) : store.bots.getMain()
  const choice = bot && chooseModel(brain, bot, conversationId)
  if (!isUsable(brain, choice)) throw new RpcError(RpcErrorCodes.noModel, 'no_model')
  return resolveModel(brain, choice)
}
