/*
 * Turns what a person sends to a Bot into stored rows. Accepting a message settles the topic and
 * the model first, then writes the run, the question and an empty reply in one transaction, and
 * marks the run as started if the topic is free. The result holds the ids for the sender beside a
 * task with the Bot, the model and the question. An addition joins a run that exists already and
 * gets no run or reply of its own. A repeated message id leads back to the earlier answer through
 * the stored rows.
 */
import { randomUUID } from 'node:crypto'

import type { ChatSend, ChatSent } from '#contract/app/chat.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAppend } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Conversation } from '#contract/topics/conversation.ts'
import type { Store } from '#store/store.ts'

import type { Brain } from '../brain.ts'
import type { ReadyAttachment } from './attachments.ts'
import { quoteOf } from './quote.ts'
import { chooseModel, isUsable } from './runModel.ts'
import { sessionFile } from './sessions.ts'
import type { Task } from './work.ts'

export interface Accepted {
  readonly sent: ChatSent
  readonly task: Task
  /** The person's own and the empty reply. */
  readonly messages: readonly Message[]
  /**
   * False when the topic was busy or the store did not start the run; the run is stored either
   * way.
   */
  readonly hasStarted: boolean
}

/**
 * Stores a message together with the run that is to answer it and the reply's place, or nothing at all. The run starts
 * with it unless the topic is busy.
 */
export function acceptMessage(
  brain: Brain,
  bot: Bot,
  message: ChatSend,
  attachments: readonly ReadyAttachment[],
  isBusy: (topicId: string) => boolean,
): Accepted {
  const { store } = brain
  return store.database.transaction(() => {
    // This may create a topic and switch the Bot to it, so it belongs inside the transaction: the
    // no_model error below undoes both.
    const topic = topicFor(store, bot.id, message)
    const model = chooseModel(brain, bot, topic.id)
    if (!isUsable(brain, model)) throw new RpcError(RpcErrorCodes.noModel, 'no_model')
    const quote = message.replyToMessageId === undefined ? undefined : quoteOf(store, topic.id, message.replyToMessageId)
    // The ids are made up front because the rows name each other: the run both messages, each
    // message the run, the reply its question. Keeping the client's own id lets sentBefore
    // recognise a repeat.
    const [runId, userMessageId, assistantMessageId] = [randomUUID(), message.clientMessageId ?? randomUUID(), randomUUID()]
    // Here messageId is the reply, not the question; sentBefore hands it out as
    // assistantMessageId.
    store.runs.create({
      id: runId, botId: bot.id, conversationId: topic.id, groupId: null, kind: 'chat', messageId: assistantMessageId, userMessageId,
      taskId: null, cycleId: null, automatic: false, parentRunId: null, afterRunId: null, ancestry: null, triggerKey: null,
    })
    const usage = { inputOrigin: 'user', ...(quote && { messageQuote: quote }) }
    const question = insertUserMessage(store, { id: userMessageId, conversationId: topic.id, runId, content: message.text, usage }, attachments)
    const answer = store.messages.insert({
      id: assistantMessageId, conversationId: topic.id, role: 'assistant', content: '', status: 'streaming', runId, botId: bot.id,
      usage: { chatReplyTo: userMessageId }, markUnread: false,
    })
    return {
      sent: {
        userMessageId, assistantMessageId, runId, conversationId: topic.id,
        ...(quote && { quote }),
        ...(question.attachments && { attachments: question.attachments }),
      },
      task: { bot, model, question, quote, startsTopic: message.newTopic ?? false, files: attachments.map(({ part }) => part) },
      messages: [question, answer],
      hasStarted: !isBusy(topic.id) && startRun(store, runId, topic.id, bot.id),
    }
  })
}

/** Starts a run unless it has ended before its turn. The session is named with it, so that its file goes when the run does. */
export function startRun(store: Store, runId: string, topicId: string, botId: string): boolean {
  return store.database.transaction(() => {
    // Both writes share a transaction, so a started run is not left without its session file, and
    // one that did not start names none.
    const hasStarted = store.runs.start(runId)
    if (hasStarted) store.runs.session(runId, sessionFile(topicId, botId))
    return hasStarted
  })
}

/** Stores a message that a running run is to take in. */
export function acceptAddition(store: Store, { requestId, topicId, runId, mode, text }: ChatAppend, attachments: readonly ReadyAttachment[]): Message {
  // While the state is queued, a session that catches up on stored messages leaves this one out.
  const usage = { inputOrigin: 'user', chatAddition: { requestId, mode, state: 'queued' } }
  return store.database.transaction(() =>
    insertUserMessage(store, { id: requestId, conversationId: topicId, runId, content: text, usage }, attachments))
}

/** What a message that is stored already was answered with: a caller that never got the answer may send it again. */
export function sentBefore(store: Store, userMessageId: string): ChatSent | undefined {
  const question = store.messages.get(userMessageId)
  // Undefined means that nothing is stored under this id, so the message can still be accepted as
  // new.
  if (!question) return undefined
  const run = question.runId ? store.runs.get(question.runId) : undefined
  // The id exists, but no run with a reply belongs to it, so there is no earlier answer to give
  // back.
  if (!run?.messageId) throw new RpcError(RpcErrorCodes.invalidParams, 'message_id_taken')
  return { userMessageId, assistantMessageId: run.messageId, runId: run.id, conversationId: run.conversationId }
}

function insertUserMessage(
  store: Store,
  message: Pick<Message, 'id' | 'conversationId' | 'runId' | 'content' | 'usage'>,
  attachments: readonly ReadyAttachment[],
): Message {
  // The message goes first, since the attachment rows refer to its id.
  const stored = store.messages.insert({ ...message, role: 'user', status: 'done' })
  for (const { metadata, path, sourceAttachmentId } of attachments) {
    store.attachments.create({ messageId: stored.id, attachment: metadata, path, sourceAttachmentId })
  }
  // The stored row was read before its attachments existed, so they are added to the returned
  // copy.
  return attachments.length === 0 ? stored : { ...stored, attachments: attachments.map(({ metadata }) => metadata) }
}

function topicFor({ topics }: Store, botId: string, { topicId, newTopic, workplace }: ChatSend): Conversation {
  // A new topic wins over a topicId sent along with it.
  if (newTopic) return topics.switchTopic(botId, topics.create({ botId, workplace }).id)
  if (topicId === undefined) return topics.currentDm(botId)
  const topic = topics.get(topicId)
  // A topic of another Bot, an archived one and an internal one fail with the same error as an id
  // that does not exist.
  if (topic?.kind === 'dm' && topic.botId === botId && !topic.archivedAt && !topics.isInternal(topicId)) return topic
  throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
}
