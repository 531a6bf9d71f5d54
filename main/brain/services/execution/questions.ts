/*
 * Settles the questions that are kept as a pause in a reply. An answer is checked and turned into
 * text first; then one transaction starts the Bot's next reply and records the answer on the
 * message and its copies, and events follow. A dismissal takes the same path with an empty text
 * and starts nothing. What cannot be settled is refused with an `RpcError` that carries the
 * reason.
 */
import type { Message } from '#contract/chat/message.ts'
import { type UserQuestionPause, userQuestionPause, type UserQuestionReply } from '#contract/execution/question.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { startReply } from '../../engine/startReply.ts'
import { plan as words } from '../../words/plan.ts'

/** What Bots have asked the person. A question waits in its reply, so that it outlives the run and the process. */
export class Questions {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** Lets the Bot go on with the answer. */
  answer(messageId: string, reply: UserQuestionReply): void {
    const { store } = this.#brain
    const { message, pause } = this.#waiting(messageId)
    const { botId, conversationId } = message
    const bot = store.bots.get(botId)
    const topic = store.topics.get(conversationId)
    // Only answering needs a Bot and a topic that can go on; a dismissal works for archived ones,
    // too.
    if (!bot || bot.archivedAt || !topic || topic.archivedAt) refuse('question_unavailable')
    const chosen = answerOf(pause, reply)
    // The reply starts inside the transaction of `#close`, so an error there leaves the question
    // unanswered.
    this.#close(message, pause, chosen, () => {
      const usage = { inputOrigin: 'user', questionAnswerText: chosen.text }
      startReply(this.#brain, { bot, topicId: conversationId, text: words.answered(pause.question.prompt, chosen.text), message: { usage } })
    })
  }

  /** Closes a question that nobody will answer. */
  dismiss(messageId: string): void {
    const { message, pause } = this.#waiting(messageId)
    this.#close(message, pause, { text: '' })
  }

  /**
   * Finds the original question, even when given the id of a copy, and throws unless it is still
   * open.
   */
  #waiting(messageId: string): { message: Message & { botId: string }; pause: UserQuestionPause } {
    const message = this.#brain.store.messages.get(messageId)
    const pause = message && userQuestionPause(message)
    // A question of a task's thread is shown in the topic above it, too.
    if (pause?.sourceMessageId !== undefined) return this.#waiting(pause.sourceMessageId)
    if (!message?.botId || !pause || message.status !== 'done') refuse('question_unavailable')
    // A dismissed question has an answer as well, with an empty text, so it cannot be answered
    // later.
    if (pause.answer) refuse('question_already_answered')
    return { message: { ...message, botId: message.botId }, pause }
  }

  #close({ id, botId }: Message & { botId: string }, pause: UserQuestionPause, answer: Answer, then = (): void => {}): void {
    const { store } = this.#brain
    const closed = { ...answer, answeredAt: new Date().toISOString() }
    const messages = store.database.transaction(() => {
      then()
      const shown = [store.messages.record(id, { executionPause: { ...pause, answer: closed } })]
      for (const copy of store.taskResults.questionCopies(id)) {
        // Copies keep pointing to the original, so settling one again leads back there and is
        // refused.
        shown.push(store.messages.record(copy, { executionPause: { ...pause, sourceMessageId: id, answer: closed } }))
      }
      return shown.flatMap((message) => message ?? [])
    })
    // Told only after the transaction, so nobody hears of an answer that was rolled back.
    for (const message of messages) {
      const { conversationId, runId } = message
      const { groupId, kind } = store.topics.get(conversationId) ?? {}
      // A topic outside a group gets no route; `threadId` is added only for a group's thread.
      const route = groupId ? { groupId, ...(kind === 'thread' && { threadId: conversationId }) } : {}
      this.#brain.emit('chat.message', { botId, conversationId, ...route, runId, messageId: message.id, message })
    }
    this.#brain.emit('execution.question.answered', { botId, conversationIds: messages.map(({ conversationId }) => conversationId) })
  }
}

type Answer = Omit<NonNullable<UserQuestionPause['answer']>, 'answeredAt'>

function answerOf({ question, fixedOptions }: UserQuestionPause, reply: UserQuestionReply): Answer {
  if ('custom' in reply) return fixedOptions ? refuse('question_changed') : { text: reply.custom }
  const option = question.options.find(({ id }) => id === reply.optionId)
  // An id that is not among the options is refused rather than passed on as text.
  return option ? { text: option.label, optionId: option.id } : refuse('question_changed')
}

/**
 * Returns `never`, so TypeScript treats the values checked before a call as present afterwards.
 */
function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.busy, reason)
}
