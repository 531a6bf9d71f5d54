import type { ChatSend, ChatSent } from '#contract/app/chat.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAddition, ChatAdditionMode, ChatAppend } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineService, type Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { saveAttachments, type ReadyAttachment } from './attachments.ts'
import { Run } from './run.ts'
import { chooseModel } from './runModel.ts'
import { acceptAddition, acceptMessage, sentBefore } from './sending.ts'
import { Sessions } from './sessions.ts'
import { TopicQueue } from './topicQueue.ts'
import { messageOf } from './work.ts'

type Files = Pick<ChatSend, 'attachments' | 'attachmentIds'>

/** Takes the person's messages and lets the Bots answer them, one run at a time in a topic. */
class Runs {
  readonly #brain: Brain
  readonly #sessions: Sessions
  readonly #queue = new TopicQueue()
  readonly #active = new Map<string, Run>()
  /** Additions whose files are being saved. */
  readonly #preparing = new Set<string>()
  #lastEnd = performance.now()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#sessions = new Sessions(brain)
    brain.onStop(() => this.#stop())
  }

  /** Settles what an earlier process left unfinished: such runs are never started again by themselves. */
  recover(): void {
    const { audit, bots, runs, toolCalls, drafts, toolJournal, reviews, runEvents } = this.#brain.store
    for (const repository of [runs, toolCalls, drafts, reviews]) repository.recover()
    const entryCount = toolJournal.recover().length
    const mainBot = bots.getMain()
    if (mainBot && entryCount > 0) {
      audit.append({ botId: mainBot.id, kind: 'tool.journal.unknown', detail: { reasonCode: 'journal_recovered', entryCount } })
    }
    // Only now has everybody added to the runs' logs.
    let page = { count: 0, last: '' }
    do page = runEvents.sealTerminalPage({ after: page.last })
    while (page.count > 0)
  }

  /** Answers as soon as the message is stored; all that the Bot does with it comes later. */
  send(message: ChatSend): ChatSent | Promise<ChatSent> {
    const { botId, clientMessageId } = message
    if (this.#brain.stopping.aborted) throw new RpcError(RpcErrorCodes.closed, 'brain_stopping')
    const bot = botId === undefined ? undefined : this.#brain.store.bots.get(botId)
    if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, botId === undefined ? 'unknown_group' : 'unknown_bot')
    const repeated = clientMessageId === undefined ? undefined : sentBefore(this.#brain.store, clientMessageId)
    return repeated ?? this.#withFiles(bot, message.topicId, message, (attachments) => {
      const accepted = acceptMessage(this.#brain, bot, message, attachments, (topicId) => this.#queue.isBusy(topicId))
      this.#enqueue(new Run(this.#brain, this.#sessions, accepted))
      return accepted.sent
    })
  }

  /** Adds a message to a run that is under way. */
  async append(request: ChatAppend): Promise<Message> {
    const { requestId, botId, topicId, text } = request
    const run = this.#runFor(request)
    if (this.#preparing.has(requestId) || this.#brain.store.messages.get(requestId)) throw new RpcError(RpcErrorCodes.busy, 'append_duplicate')
    const bot = this.#brain.store.bots.get(botId)
    if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    this.#preparing.add(requestId)
    try {
      return await this.#withFiles(bot, topicId, request, (attachments) => {
        if (run.hasEnded) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
        const message = acceptAddition(this.#brain.store, request, attachments)
        run.add(message, { message: messageOf(text, attachments.map(({ part }) => part)), source: requestId })
        return message
      })
    } finally {
      this.#preparing.delete(requestId)
    }
  }

  setAdditionMode(addition: Message, mode: ChatAdditionMode): Message {
    const run = addition.runId ? this.#active.get(addition.runId) : undefined
    if (!run) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
    return run.setMode(addition.id, mode)
  }

  isPreparing(requestId: ChatAddition['requestId']): boolean {
    return this.#preparing.has(requestId)
  }

  /** Ends a run at the person's wish; one that has ended already stays as it is. */
  abort(runId: string): void {
    this.#active.get(runId)?.stop()
  }

  find(runId: string): Run | undefined {
    return this.#active.get(runId)
  }

  quietForMs(): number {
    return this.#queue.isIdle ? performance.now() - this.#lastEnd : 0
  }

  #enqueue(run: Run): void {
    this.#active.set(run.id, run)
    this.#queue.add(run.topicId, async () => {
      try {
        await run.execute()
      } catch (error) {
        // Nobody could be told how it ended; the topic must go on.
        this.#brain.logger.error(`run end failed ${error instanceof Error ? error.stack : ''}`)
      }
      this.#active.delete(run.id)
      this.#lastEnd = performance.now()
    })
  }

  #runFor({ runId, botId, topicId }: ChatAppend): Run {
    const run = this.#active.get(runId)
    if (!run || run.hasEnded || run.botId !== botId || run.topicId !== topicId) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
    run.requireRoom()
    return run
  }

  /** Saves a message's files before it is accepted, and takes them back when it isn't. One without files waits for nothing. */
  #withFiles<Result>(bot: Bot, topicId: string | undefined, files: Files, accept: (attachments: readonly ReadyAttachment[]) => Result): Result | Promise<Result> {
    const { attachments: inputs = [], attachmentIds = [] } = files
    if (inputs.length + attachmentIds.length === 0) return accept([])
    return (async () => {
      const { attachments, discard } = await saveAttachments(this.#brain, bot.id, inputs, attachmentIds)
      try {
        const hasImages = attachments.some(({ part }) => part.type === 'image')
        if (hasImages && !await this.#readsImages(bot, topicId)) throw new RpcError(RpcErrorCodes.imageUnsupported, 'image_unsupported')
        return accept(attachments)
      } catch (error) {
        await discard()
        throw error
      }
    })()
  }

  async #readsImages(bot: Bot, topicId: string | undefined): Promise<boolean> {
    const model = chooseModel(this.#brain, bot, topicId)
    const known = model && await modelProviders(this.#brain).models.find(model)
    return known?.input.includes('image') ?? false
  }

  async #stop(): Promise<void> {
    const interrupted = [...this.#active.keys()]
    await this.#queue.settled()
    const { runs, runEvents } = this.#brain.store
    runs.markInterrupted(interrupted)
    for (const id of interrupted) runEvents.sealTerminal(id)
  }
}

export const runs = defineService((brain) => new Runs(brain))
