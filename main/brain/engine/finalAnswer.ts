import type { Message } from '#contract/chat/message.ts'
import { replyProgressStart } from '#contract/chat/usage.ts'

/** What a reply says at last, without what was said on the way. */
export const finalAnswer = (message: Message): string => message.content.slice(replyProgressStart(message, message.content)).trim()
