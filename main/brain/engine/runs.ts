import { randomUUID } from 'node:crypto'

import type { ChatSend, ChatSent } from '#contract/app/chat.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Conversation } from '#contract/topics/conversation.ts'

import { defineService, type Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { saveAttachments, type ReadyAttachment } from './attachments.ts'
import { quoteOf } from './quote.ts'
import { Run } from './run.ts'
import { chooseModel, isUsable } from './runModel.ts'
import { Sessions } from './sessions.ts'
import { TopicQueue } from './topicQueue.ts'

/** Takes the person's messages and lets the Bots answer them, one run at a time in a topic. */
class Runs {
  readonly #brain: Brain
  readonly #sessions: Sessions
  readonly #queue = new TopicQueue()
  readonly #active = new Map<string, Run>()
  #lastEnd = performance.now()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#sessions = new Sessions(brain)
    brain.onStop(() => this.#stop())
  }

  /** Settles what an earlier process left unfinished: such runs are never started again by themselves. */
  recover(): void {
    this.#brain.store.runs.recover()
  }

  /** Stores the message together with the run that answers it; all that the run does comes later. */
  send(message: ChatSend): ChatSent | Promise<ChatSent> {
    const { attachments = [], attachmentIds = [], clientMessageId } = message
    const bot = this.#botFor(message)
    const repeated = clientMessageId === undefined ? undefined : this.#sentBefore(clientMessageId)
    if (repeated) return repeated
    return attachments.length + attachmentIds.length === 0 ? this.#accept(bot, message, []) : this.#sendFiles(bot, message)
  }

  async #sendFiles(bot: Bot, message: ChatSend): Promise<ChatSent> {
    const { attachments, discard } = await saveAttachments(this.#brain, bot.id, message.attachments ?? [], message.attachmentIds ?? [])
    try {
      const hasImages = attachments.some(({ part }) => part.type === 'image')
      if (hasImages && !await this.#readsImages(bot, message)) throw new RpcError(RpcErrorCodes.imageUnsupported, 'image_unsupported')
      return this.#accept(bot, message, attachments)
    } catch (error) {
      await discard()
      throw error
    }
  }

  #accept(bot: Bot, message: ChatSend, attachments: readonly ReadyAttachment[]): ChatSent {
    const { store } = this.#brain
    const { run, sent, messages } = store.database.transaction(() => {
      const topic = this.#topicFor(bot.id, message)
      const model = chooseModel(this.#brain, bot, topic.id)
      if (!isUsable(this.#brain, model)) throw new RpcError(RpcErrorCodes.noModel, 'no_model')
      const quote = message.replyToMessageId === undefined ? undefined : quoteOf(store, topic.id, message.replyToMessageId)
      const [runId, userMessageId, assistantMessageId] = [randomUUID(), message.clientMessageId ?? randomUUID(), randomUUID()]
      store.runs.create({
        id: runId, botId: bot.id, conversationId: topic.id, groupId: null, kind: 'chat', messageId: assistantMessageId, userMessageId,
        taskId: null, cycleId: null, automatic: false, parentRunId: null, afterRunId: null, ancestry: null, triggerKey: null,
      })
      const question = store.messages.insert({
        id: userMessageId, conversationId: topic.id, role: 'user', content: message.text, status: 'done', runId,
        usage: { inputOrigin: 'user', ...(quote && { messageQuote: quote }) },
      })
      for (const { metadata, path, sourceAttachmentId } of attachments) {
        store.attachments.create({ messageId: userMessageId, attachment: metadata, path, sourceAttachmentId })
      }
      const shown = attachments.length > 0 && { attachments: attachments.map(({ metadata }) => metadata) }
      const answer = store.messages.insert({
        id: assistantMessageId, conversationId: topic.id, role: 'assistant', content: '', status: 'streaming', runId, botId: bot.id,
        usage: { chatReplyTo: userMessageId }, markUnread: false,
      })
      return {
        run: new Run(this.#brain, this.#sessions, { runId, bot, model, question, answer, quote, files: attachments.map(({ part }) => part) }),
        sent: { userMessageId, assistantMessageId, runId, conversationId: topic.id, ...(quote && { quote }), ...shown },
        messages: [{ ...question, ...shown }, answer],
      }
    })
    this.#enqueue(run, messages)
    return sent
  }

  /** Ends a run at the person's wish; one that has ended already stays as it is. */
  abort(runId: string): void {
    this.#active.get(runId)?.stop()
  }

  /** The text of a reply that is being written, of which the store holds only the beginning. */
  liveText(runId: string): string | undefined {
    return this.#active.get(runId)?.text
  }

  quietForMs(): number {
    return this.#queue.isIdle ? performance.now() - this.#lastEnd : 0
  }

  #enqueue(run: Run, messages: readonly Message[]): void {
    this.#active.set(run.id, run)
    this.#queue.add(run.topicId, async () => {
      try {
        run.announce(messages)
        await run.execute()
      } catch (error) {
        // Its end could not be stored, which the next start makes up for; the topic must go on.
        this.#brain.logger.error(`run end failed ${error instanceof Error ? error.stack : ''}`)
      }
      this.#active.delete(run.id)
      this.#lastEnd = performance.now()
    })
  }

  #botFor({ botId }: ChatSend): Bot {
    const bot = botId === undefined ? undefined : this.#brain.store.bots.get(botId)
    if (bot) return bot
    throw new RpcError(RpcErrorCodes.invalidParams, botId === undefined ? 'unknown_group' : 'unknown_bot')
  }

  async #readsImages(bot: Bot, { topicId }: ChatSend): Promise<boolean> {
    const model = chooseModel(this.#brain, bot, topicId)
    const known = model && await modelProviders(this.#brain).models.find(model)
    return known?.input.includes('image') ?? false
  }

  #topicFor(botId: string, { topicId, newTopic }: ChatSend): Conversation {
    const { topics } = this.#brain.store
    if (newTopic) return topics.switchTopic(botId, topics.create({ botId }).id)
    if (topicId === undefined) return topics.currentDm(botId)
    const topic = topics.get(topicId)
    if (topic?.kind === 'dm' && topic.botId === botId && !topic.archivedAt) return topic
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
  }

  /** A caller that never got the answer may send the message again, which must not ask the Bot twice. */
  #sentBefore(userMessageId: string): ChatSent | undefined {
    const { store } = this.#brain
    const question = store.messages.get(userMessageId)
    if (!question) return undefined
    const run = question.runId ? store.runs.get(question.runId) : undefined
    if (!run?.messageId) throw new RpcError(RpcErrorCodes.invalidParams, 'message_id_taken')
    return { userMessageId, assistantMessageId: run.messageId, runId: run.id, conversationId: run.conversationId }
  }

  async #stop(): Promise<void> {
    const interrupted = [...this.#active.keys()]
    await this.#queue.settled()
    this.#brain.store.runs.markInterrupted(interrupted)
  }
}

export const runs = defineService((brain) => new Runs(brain))
