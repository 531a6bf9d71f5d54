import type { ChatSend } from '#contract/app/chat.ts'
import type { MessageForward } from '#contract/chat/forward.ts'
import type { Message } from '#contract/chat/message.ts'
import type { ImagePart, TextPart, UserMessage } from '#platform/models/message.ts'
import type { Store } from '#store/store.ts'

import { messages as words } from '../words/messages.ts'
import type { ReadyAttachment } from './attachments.ts'
import { quotedText, quoteOf } from './quote.ts'

/** What a person sends, with its files saved. */
export interface AcceptedMessage {
  readonly id: string
  readonly message: ChatSend
  readonly attachments: readonly ReadyAttachment[]
  /** Messages of another conversation that it hands on. */
  readonly forward?: MessageForward | undefined
}

/** What models read of it, and what is recorded with it. */
export function contentOf(store: Store, conversationId: string, { message, forward }: AcceptedMessage) {
  const quote = message.replyToMessageId === undefined ? undefined : quoteOf(store, conversationId, message.replyToMessageId)
  return {
    quote,
    text: (forward ? words.forward(forward) : quote ? quotedText(quote) : '') + message.text,
    usage: { inputOrigin: 'user', ...(quote && { messageQuote: quote }), ...(forward && { forward }) },
  }
}

/** What a person wrote, as models read it. */
export const messageOf = (text: string, files: readonly (TextPart | ImagePart)[]): UserMessage =>
  ({ role: 'user', content: [...files, ...(text.trim() ? [{ type: 'text' as const, text }] : [])] })

/** Stores what a person wrote together with its files. */
export function insertUserMessage(
  store: Store,
  message: Pick<Message, 'id' | 'conversationId' | 'runId' | 'content' | 'usage' | 'mentions'>,
  attachments: readonly ReadyAttachment[],
): Message {
  return store.database.transaction(() => {
    const stored = store.messages.insert({ ...message, role: 'user', status: 'done' })
    for (const { metadata, path, sourceAttachmentId } of attachments) {
      store.attachments.create({ messageId: stored.id, attachment: metadata, path, sourceAttachmentId })
    }
    return attachments.length === 0 ? stored : { ...stored, attachments: attachments.map(({ metadata }) => metadata) }
  })
}
