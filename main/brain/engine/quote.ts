import type { MessageQuote } from '#contract/chat/quote.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Store } from '#store/store.ts'

import { messages as words } from '../words/messages.ts'

const MAX_CONTENT = 2000

/** The message that a new one answers, as it stays with that one. */
export function quoteOf(store: Store, topicId: string, messageId: string): MessageQuote {
  const message = store.messages.get(messageId)
  if (message?.conversationId !== topicId) throw new RpcError(RpcErrorCodes.invalidParams, 'message_quote_unavailable')
  const sender = message.botId ? store.bots.get(message.botId)?.name.slice(0, 200) : undefined
  return {
    messageId,
    role: message.role,
    botId: message.botId ?? null,
    ...(sender && { sender }),
    content: message.content.slice(0, MAX_CONTENT),
    ...(message.attachments && { attachments: message.attachments.map(({ kind, name }) => ({ kind, name })) }),
  }
}

/** How the model sees it, in front of the person's own words. */
export const quotedText = ({ role, sender, content }: MessageQuote): string =>
  words.quote(role === 'user' ? 'the person' : sender ?? 'the assistant', content)
