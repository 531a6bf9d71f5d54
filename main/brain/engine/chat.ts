/*
 * Accepts messages for a Bot or a group, and additions to a run that is under way. Both go through
 * one step that saves files first and stores the message afterwards. While files are being saved
 * the store knows nothing of the message, so two collections in memory hold the ids in the
 * meantime and catch repetitions. A direct message is then stored in one transaction with its run
 * and the reply's place; a group message is handed to the group chat, and an addition to its run.
 */
import { randomUUID } from 'node:crypto'

import type { ChatSend, ChatSent } from '#contract/app/chat.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAddition, ChatAdditionMode, ChatAppend } from '#contract/chat/additions.ts'
import type { MessageForward } from '#contract/chat/forward.ts'
import type { Message } from '#contract/chat/message.ts'
import { MessageQuoteSchema } from '#contract/chat/quote.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Conversation } from '#contract/topics/conversation.ts'
import type { Store } from '#store/store.ts'

import { defineService, type Brain } from '../brain.ts'
import { acceptInGroup, recipientsOf } from '../services/groups/groupChat.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { saveAttachments, type ReadyAttachment } from './attachments.ts'
import { beginReply } from './chatOutlet.ts'
import type { Run } from './run.ts'
import { chooseModel } from './runModel.ts'
import { runs as runsOf } from './runs.ts'
import { type AcceptedMessage, contentOf, insertUserMessage, messageOf } from './userMessage.ts'

type Files = Pick<ChatSend, 'attachments' | 'attachmentIds'>

/** Takes what the person writes to a Bot, and lets the Bot answer it. */
class Chat {
  readonly #brain: Brain
  /** Messages whose files are being saved. */
  readonly #sending = new Map<string, Promise<ChatSent>>()
  /** Additions whose files are being saved. */
  readonly #preparing = new Set<string>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /**
   * Answers as soon as the message is stored; all that the Bot does with it comes later. A caller that never got the
   * answer may send the same message again, which is then not answered twice. With `forward` it hands other messages on.
   */
  send(message: ChatSend, forward?: MessageForward): ChatSent | Promise<ChatSent> {
    const { botId, groupId, clientMessageId } = message
    const recipients = groupId === undefined ? undefined : recipientsOf(this.#brain, groupId, message)
    // In a group the first recipient stands for all here: the files go into its folder, and its
    // model decides whether images can be read.
    const bot = recipients?.bots[0] ?? this.#brain.store.bots.get(botId ?? '')
    if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    // Without an id from the caller a repeated message can't be recognized, since each attempt
    // gets a new one.
    const id = clientMessageId ?? randomUUID()
    // Messages still being saved are looked up first, because the store doesn't have them yet. The
    // second caller then gets the same promise as the first.
    const repeated = this.#sending.get(id) ?? sentBefore(this.#brain.store, id)
    if (repeated) return repeated
    const sent = this.#withFiles(bot, recipients?.topicId ?? message.topicId, message, (attachments) => {
      const accepted = { id, message, attachments, forward }
      return recipients ? acceptInGroup(this.#brain, recipients, accepted) : accept(this.#brain, bot, accepted)
    })
    // Without files the message may be accepted already, and a later repetition is found in the
    // store.
    if (!(sent instanceof Promise)) return sent
    // Nothing is awaited between the lookup above and this line, so two calls with one id can't
    // both get past it.
    this.#sending.set(id, sent)
    // Removed after a failure too, so that the same id can be sent again. After a success the
    // stored message takes over.
    return sent.finally(() => this.#sending.delete(id))
  }

  /** Adds a message to a run that is under way. */
  async append(request: ChatAppend): Promise<Message> {
    const { requestId, botId, topicId, runId, mode, text } = request
    // Checks the run before any file is written: it must be this Bot's, still going, within reach
    // of the conversation and with room for another message.
    const run = this.#runFor(request)
    const { store } = this.#brain
    // An id in use is refused here, unlike in `send`, which repeats its earlier answer.
    if (this.#preparing.has(requestId) || store.messages.get(requestId)) throw new RpcError(RpcErrorCodes.busy, 'append_duplicate')
    const bot = store.bots.get(botId)
    if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    this.#preparing.add(requestId)
    try {
      // The `await` keeps the id reserved until the files are saved; without it `finally` would
      // release it at once.
      return await this.#withFiles(bot, topicId, request, (attachments) => {
        // The run may have ended while the files were being saved. Throwing here also makes
        // `#withFiles` remove them.
        if (run.hasEnded) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
        const usage = { inputOrigin: 'user', chatAddition: { requestId, mode, state: 'queued' } }
        const message = insertUserMessage(store, { id: requestId, conversationId: topicId, runId, content: text, usage }, attachments)
        // The run gets the message as the model reads it, with the files' parts; the stored row
        // has the text and the attachments.
        run.add(message, { message: messageOf(text, attachments.flatMap(({ parts }) => parts)), source: requestId })
        return message
      })
    } finally {
      this.#preparing.delete(requestId)
    }
  }

  setAdditionMode(addition: Message, mode: ChatAdditionMode): Message {
    const run = addition.runId ? runsOf(this.#brain).find(addition.runId) : undefined
    // A run that can't be found any more can't change how it takes the message.
    if (!run) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
    return run.setMode(addition.id, mode)
  }

  isPreparing(requestId: ChatAddition['requestId']): boolean {
    return this.#preparing.has(requestId)
  }

  /** A member of a group is also reached while it works in another conversation of that group. */
  #runFor({ runId, botId, topicId }: ChatAppend): Run {
    const { topics } = this.#brain.store
    const run = runsOf(this.#brain).find(runId)
    const groupId = topics.get(topicId)?.groupId
    // The group id must exist before it is compared: otherwise two direct conversations, both
    // without a group, would count as the same place.
    const isHere = run?.topicId === topicId || (groupId && run && topics.get(run.topicId)?.groupId === groupId)
    if (!run || run.hasEnded || run.botId !== botId || !isHere) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
    run.requireRoom()
    return run
  }

  /** Saves a message's files before it is accepted, and takes them back when it isn't. One without files waits for nothing. */
  #withFiles<Result>(bot: Bot, topicId: string | undefined, files: Files, then: (attachments: readonly ReadyAttachment[]) => Result): Result | Promise<Result> {
    const { attachments: inputs = [], attachmentIds = [] } = files
    // Calls `then` directly, so `send` can answer in the same tick and an error is thrown rather
    // than turned into a rejection.
    if (inputs.length + attachmentIds.length === 0) return then([])
    return (async () => {
      const { attachments, discard } = await saveAttachments(this.#brain, bot.id, inputs, attachmentIds, () => this.#readsImages(bot, topicId))
      try {
        // `then` has to do its work before it returns: a promise from it would not be awaited
        // here, and its rejection would leave the files in place.
        return then(attachments)
      } catch (error) {
        await discard()
        throw error
      }
    })()
  }

  async #readsImages(bot: Bot, topicId: string | undefined): Promise<boolean> {
    const model = chooseModel(this.#brain, bot, topicId)
    const known = model && await modelProviders(this.#brain).models.find(model)
    // No chosen model, or one that isn't known, counts as unable to read images.
    return known?.input.includes('image') ?? false
  }
}

/**
 * One instance for each brain, so all callers share the ids in progress.
 */
export const chat = defineService((brain) => new Chat(brain))

/** Stores a message together with the run that is to answer it and the reply's place, or nothing at all. */
function accept(brain: Brain, bot: Bot, accepted: AcceptedMessage): ChatSent {
  const { store } = brain
  const { id: userMessageId, message, attachments } = accepted
  return store.database.transaction(() => {
    // Inside the transaction, so a topic created for this message goes as well when a later step
    // fails.
    const { id: conversationId } = topicFor(store, bot.id, message)
    const { quote, text, usage } = contentOf(store, conversationId, accepted)
    const assistantMessageId = randomUUID()
    const run = runsOf(brain).start({
      kind: 'chat',
      bot,
      topicId: conversationId,
      startsTopic: message.newTopic ?? false,
      cause: { userMessageId },
      messageId: assistantMessageId,
      input: [{ message: messageOf(text, attachments.flatMap(({ parts }) => parts)), source: userMessageId }],
      outlet: (record) => {
        // The stored question keeps what the person wrote, while the run's input above uses the
        // text from `contentOf`. The run's id on it is what `sentBefore` later follows to the
        // reply.
        const question = { id: userMessageId, conversationId, runId: record.id, content: message.text, usage }
        return beginReply(brain, record, { usage: { chatReplyTo: userMessageId }, before: [insertUserMessage(store, question, attachments)] })
      },
    })
    return {
      userMessageId, assistantMessageId, runId: run.id, conversationId,
      ...(quote && { quote }),
      ...(attachments.length > 0 && { attachments: attachments.map(({ metadata }) => metadata) }),
    }
  })
}

/** What was answered to a message that is stored already. */
function sentBefore(store: Store, userMessageId: string): ChatSent | undefined {
  const question = store.messages.get(userMessageId)
  if (!question) return undefined
  const run = question.runId ? store.runs.get(question.runId) : undefined
  // The id belongs to a message that has no run with a reply, such as one whose run is gone, so
  // there is no earlier answer to repeat.
  if (!run?.messageId) throw new RpcError(RpcErrorCodes.invalidParams, 'message_id_taken')
  // A quote that is missing or doesn't fit the schema is left out instead of failing the answer.
  const quote = MessageQuoteSchema.safeParse(recordedFact(question, 'messageQuote')).data
  return {
    userMessageId, assistantMessageId: run.messageId, runId: run.id, conversationId: run.conversationId,
    ...(run.groupId !== null && { groupId: run.groupId, ...(store.topics.get(run.conversationId)?.kind === 'thread' && { threadId: run.conversationId }) }),
    ...(quote && { quote }),
    ...(question.attachments && { attachments: question.attachments }),
  }
}

function topicFor({ topics, executionSettings }: Store, botId: string, { topicId, newTopic, workplace, initialMode }: ChatSend): Conversation {
  if (newTopic) {
    // The new topic also becomes the Bot's current one, so a later message without a topic goes
    // there.
    const topic = topics.switchTopic(botId, topics.create({ botId, workplace }).id)
    if (initialMode) executionSettings.set({ botId, conversationId: topic.id }, 0, { mode: initialMode })
    return topic
  }
  if (topicId === undefined) return topics.currentDm(botId)
  const topic = topics.get(topicId)
  // A topic must be a direct one of this Bot, not archived and not internal; anything else gets
  // the same error as an unknown id.
  if (topic?.kind === 'dm' && topic.botId === botId && !topic.archivedAt && !topics.isInternal(topicId)) return topic
  throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
}
