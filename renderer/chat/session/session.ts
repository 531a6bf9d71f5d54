/*
 * Sends to one Bot and follows the topic that the messages belong to. A message joins the run at
 * work if it can and is otherwise sent alone; the base class shows it meanwhile and takes it back
 * on failure. The topic may be unknown at first: it is then learned from a reading or from the
 * answer to the first message, and later calls depend on it through `topicId`.
 */
import type { ChatSent } from '#contract/app/chat.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Topic } from '#contract/topics/methods.ts'

import { keepEqual } from '../../base/stores/unchanged.ts'
import type { Outgoing } from '../../common/composerDrafts.ts'
import { ConversationSession, type Route, type SessionOptions } from './conversationSession.ts'
import { addToRun, filesOf, patienceFor, type SendMode } from './delivery.ts'
import { chatReadCache } from './readCache.ts'
import type { ChatTarget } from './snapshot.ts'

/** One conversation with a Bot. */
export class ChatSession extends ConversationSession {
  readonly #target: ChatTarget
  /** The message on its way that begins the topic; what is sent after it waits for the topic. */
  #opening: Promise<unknown> | undefined

  constructor(target: ChatTarget, options: SessionOptions) {
    super(options)
    this.#target = target
  }

  readonly send = (outgoing: Outgoing, mode: SendMode = 'steer'): Promise<boolean> => {
    const { runId, conversationId: topicId } = this.getSnapshot()
    const { botId } = this.#target
    // An append carries no `replyTo`, so a message that answers another is sent alone even during
    // a run.
    const run = runId !== undefined && topicId !== undefined && mode !== 'queue' && !outgoing.replyTo ? { botId, topicId, runId, mode } : undefined
    return this.deliver(outgoing, run, async () => {
      // Nothing comes back when the run takes no more messages; the text then goes out alone under
      // the same id, so it is still shown once.
      const added = run && (await addToRun(this.peer, run, outgoing))
      if (added) this.put(added)
      else await this.#sendAlone(outgoing)
    })
  }

  /** Sends a text again, with files that are stored already. */
  readonly retry = (text: string, attachmentIds: readonly string[]): Promise<boolean> => {
    const files = this.getSnapshot().messages.flatMap(({ attachments = [] }) => attachments)
    // Only files of messages on this page can be found; an id without one is left out silently.
    const stored = attachmentIds.flatMap((id) => files.find((file) => file.id === id) ?? [])
    return this.send({ id: crypto.randomUUID(), text, files: [], stored })
  }

  /**
   * Success leaves the reply as it is: its status changes when the brain's event arrives. A second
   * call while one is under way does nothing.
   */
  readonly abort = async (): Promise<void> => {
    const { runId, stopping } = this.getSnapshot()
    if (runId === undefined || stopping) return
    this.patch({ stopping: true, stopError: false })
    try {
      await this.peer.call('chat.abort', { runId })
    } catch {
      this.patch({ stopError: true })
    } finally {
      this.patch({ stopping: false })
    }
  }

  protected override get topicId(): string | undefined {
    return this.#target.topicId ?? this.getSnapshot().conversationId
  }

  protected override get isDraft(): boolean {
    return this.#target.draftId !== undefined && this.topicId === undefined
  }

  protected override matches({ botId, conversationId, groupId, threadId }: Route): boolean {
    if (botId !== this.#target.botId || groupId || threadId) return false
    const { topicId } = this
    // Without a topic, news is let in only while a message is on its way; `#take` later removes
    // what belonged elsewhere.
    return topicId === undefined ? this.sending.size > 0 : conversationId === topicId
  }

  protected override readPage(limit: number, signal: AbortSignal, before?: string): Promise<Message[]> {
    const params = { botId: this.#target.botId, topicId: this.topicId, limit, before }
    // Equal parameters share one call, so it gets the cache's signal rather than the caller's: one
    // reader giving up must not end it for the others.
    return chatReadCache(this.peer).read(
      'history',
      JSON.stringify(params),
      (reading) => this.peer.call('chat.history', params, { signal: reading }),
      signal,
    )
  }

  protected override async readTopic(): Promise<void> {
    const { botId } = this.#target
    const { topicId } = this
    const { signal } = this.lifetime
    const read = async (): Promise<Topic | null | undefined> => {
      if (topicId !== undefined) return this.peer.call('topics.metadata', { botId, topicId }, { signal })
      const [current] = await this.peer.call('topics.list', { botId, currentOnly: true, limit: 1 }, { signal })
      return current
    }
    const topic = await read()
    if (signal.aborted) return
    const { topic: known, conversationId } = this.getSnapshot()
    this.patch({ topic: keepEqual(known, topic), conversationId: topic?.id ?? conversationId })
  }

  protected override listen(): readonly (() => void)[] {
    const { peer } = this
    return [
      ...super.listen(),
      peer.on('sidebar.topicsChanged', (event) => this.#followTopic(event.conversationKey)),
      peer.on('sidebar.changed', ({ conversationKey, resetHistory }) => {
        this.#followTopic(conversationKey)
        if (!resetHistory || conversationKey !== `dm:${this.#target.botId}`) return
        // Merging a page may keep older messages that are already known, so they are cleared
        // first. One still on its way is put back by the reading.
        this.patch({ messages: [] })
        void this.reload()
      }),
    ]
  }

  async #sendAlone(outgoing: Outgoing): Promise<void> {
    // The topic is read after this wait, so a second message joins the topic that the first has
    // begun instead of beginning another. If the first failed, there is still none and this one
    // begins it.
    await this.#opening?.catch(() => {})
    const { id, text, replyTo } = outgoing
    const { topicId } = this
    const { workplace, mode } = this.getSnapshot().beginning
    const sent = this.peer.call('chat.send', {
      botId: this.#target.botId,
      text,
      clientMessageId: id,
      ...filesOf(outgoing),
      ...(replyTo && { replyToMessageId: replyTo.id }),
      ...(topicId === undefined ? { newTopic: true as const, workplace, initialMode: mode } : { topicId }),
    }, patienceFor(outgoing))
    if (topicId === undefined) this.#opening = sent
    this.#take(await sent)
  }

  #take(receipt: ChatSent): void {
    const { conversationId } = receipt
    if (conversationId !== undefined && this.topicId === undefined) {
      // Until now, news of the Bot's other topics could have been of this one.
      const { messages } = this.getSnapshot()
      // This comes before the receipt is taken, and keeps the message objects themselves, since
      // `takeReceipt` updates a message only if the one shown is the very object being sent.
      this.patch({ conversationId, messages: messages.filter((message) => ['', conversationId].includes(message.conversationId)) })
    }
    this.takeReceipt(receipt)
    // A topic is named after its first message.
    if (!this.getSnapshot().topic?.title) this.readTopic().catch(() => {})
  }

  #followTopic(conversationKey: string | undefined): void {
    // Without a topic, `readTopic` would fetch the Bot's current one and adopt its id, which would
    // tie a draft to it.
    if (conversationKey === `dm:${this.#target.botId}` && this.topicId !== undefined) this.readTopic().catch(() => {})
  }
}
