import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../../brain.ts'
import { chooseSideModel, isUsable, resolveModel } from '../../engine/runModel.ts'

export interface Question {
  readonly conversationId: string
  /** Whose model answers, if not that of the conversation's Bot. */
  readonly botId?: string | null | undefined
  readonly instructions: string
  readonly text: string
}

/** Has a model write something about messages, which stay as they are. */
export async function askModel(brain: Brain, { conversationId, botId, instructions, text }: Question, signal: AbortSignal): Promise<string> {
  const { store } = brain
  const id = botId ?? store.topics.get(conversationId)?.botId
  const bot = id ? store.bots.get(id) : store.bots.getMain()
  const choice = bot && chooseSideModel(brain, bot, conversationId)
  if (!isUsable(brain, choice)) throw new RpcError(RpcErrorCodes.noModel, 'no_model')
  const { provider, id: model } = await resolveModel(brain, choice)
  const { streamModel } = await import('#platform/models/stream.ts')
  const messages = [{ role: 'system' as const, text: instructions }, userText(text)]
  let answer = ''
  for await (const piece of streamModel({ provider, model, messages, signal: AbortSignal.any([signal, brain.stopping]) })) {
    if (piece.type === 'text') answer += piece.text
  }
  return answer
}
