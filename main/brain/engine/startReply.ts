import { randomUUID } from 'node:crypto'

import type { Message } from '#contract/chat/message.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../brain.ts'
import { beginReply } from './chatOutlet.ts'
import type { Run } from './run.ts'
import type { RunRequest } from './runContext.ts'
import { runs } from './runs.ts'

interface Reply extends Pick<RunRequest, 'bot' | 'topicId' | 'cause' | 'model' | 'offers' | 'prompt' | 'startsTopic'> {
  readonly kind?: RunRequest['kind']
  /** What the model reads. */
  readonly text: string
  /** Stored before the reply, with the text as its content. Without it, only the model hears of the text. */
  readonly message?: Pick<Message, 'usage'>
  /** The message that is answered, if not that one. */
  readonly replyTo?: string | null | undefined
}

/** Lets a Bot answer in a direct topic, to something that a person didn't write into it. */
export function startReply(brain: Brain, { kind = 'chat', text, message, replyTo = null, cause, topicId, ...request }: Reply): Run {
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
      return beginReply(brain, record, { before, ...(userMessageId !== null && { usage: { chatReplyTo: userMessageId } }) })
    },
  })
}
