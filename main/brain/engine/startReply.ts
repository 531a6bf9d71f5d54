import { randomUUID } from 'node:crypto'

import type { Message } from '#contract/chat/message.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../brain.ts'
import { beginReply } from './chatOutlet.ts'
import type { Run } from './run.ts'
import type { RunRequest } from './runContext.ts'
import { runs } from './runs.ts'

interface Reply extends Pick<RunRequest, 'bot' | 'topicId' | 'cause' | 'model' | 'offers' | 'prompt' | 'startsTopic' | 'limits'> {
  readonly kind?: RunRequest['kind']
  /** What the model reads. */
  readonly text: string
  /** Stored before the reply, with the text as its content. Without it, only the model hears of the text. */
  readonly message?: Pick<Message, 'usage'>
  /** The message that is answered, if not that one. */
  readonly replyTo?: string | null | undefined
  /** Recorded with the reply from its beginning. */
  readonly usage?: Record<string, Message['usage']>
}

/** Lets a Bot write into a topic because of something that no person wrote there. */
export function startReply(brain: Brain, { kind = 'chat', text, message, replyTo = null, usage = {}, cause, topicId, ...request }: Reply): Run {
  const userMessageId = message ? randomUUID() : replyTo
  return runs(brain).start({
    ...request,
    kind,
    topicId,
    cause: { ...cause, userMessageId },
    messageId: randomUUID(),
    input: [{ message: userText(text), ...(message && userMessageId !== null && { source: userMessageId }) }],
    outlet: (record) => {
      const before = message && userMessageId !== null
        ? [brain.store.messages.insert({ ...message, id: userMessageId, conversationId: topicId, role: 'user', status: 'done', runId: record.id, content: text })]
        : []
      return beginReply(brain, record, { before, usage: { ...usage, ...(userMessageId !== null && { chatReplyTo: userMessageId }) } })
    },
  })
}
