import { chatReplyTo } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'

import type { RetryInput } from '../../messages/shownMessage.ts'

/** By the reply: what the person had asked, to be sent once more. */
export function retryInputs(messages: readonly Message[]): Map<string, RetryInput> {
  const inputs = new Map<string, RetryInput>()
  const questions = new Map<string, Message>()
  let latest: Message | undefined
  for (const message of messages) {
    if (message.role === 'user') {
      latest = message
      questions.set(message.id, message)
      continue
    }
    const answered = chatReplyTo(message)
    const question = answered === undefined ? latest : questions.get(answered)
    const isSameRun = question?.conversationId === message.conversationId && question.runId === message.runId
    if (question && (answered === undefined || isSameRun)) inputs.set(message.id, retryInput(question))
  }
  return inputs
}

const kept = new WeakMap<Message, RetryInput>()

/** The same object for the same question, however often it is asked for. */
function retryInput(question: Message): RetryInput {
  const known = kept.get(question)
  if (known) return known
  const input = { text: question.content, attachmentIds: question.attachments?.map(({ id }) => id) ?? [] }
  kept.set(question, input)
  return input
}
