import type { ChatSent } from '#contract/app/chat.ts'
import { chatReplyTo } from '#contract/chat/additions.ts'
import { MAX_MESSAGE_TEXT } from '#contract/chat/limits.ts'
import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import type { ExecutionMode } from '#contract/execution/mode.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'
import type { Topic } from '#contract/topics/methods.ts'

import { type BrainPeer, isDisconnected } from '../../base/rpc.ts'
import { Store } from '../../base/stores/store.ts'
import { keepEqual } from '../../base/stores/unchanged.ts'
import type { Outgoing } from '../../common/composerDrafts.ts'
import { failureCode } from '../../common/failureText.ts'
import { addToRun, filesOf, ownMessage, type SendMode } from './delivery.ts'
import { appendReplyDelta, furtherOf, withNewest } from './history.ts'
import { type Piece, Pieces } from './pieces.ts'
import { chatReadCache } from './readCache.ts'
import { type ChatSnapshot, type ChatTarget, newChat } from './snapshot.ts'

const PAGE_LENGTH = 100
/** Enough for all that one run has written, as a rule. */
const REFRESH_LENGTH = 30

/**
 * One conversation with a Bot, as one brain tells it. A reply comes in hundreds of pieces a second and a screen shows sixty
 * frames: pieces are gathered and shown once a frame, and only the message that grows becomes a new object.
 */
export class ChatSession extends Store<ChatSnapshot> {
  readonly #peer: BrainPeer
  readonly #target: ChatTarget
  readonly #retire: (() => void) | undefined
  readonly #lifetime = new AbortController()
  #subscriptions: readonly (() => void)[] = []
  #read: Promise<void> | undefined
  /** Messages of this page that the brain may not know yet. */
  readonly #sending = new Map<string, Message>()
  /** The message on its way that begins the topic; what is sent after it waits for the topic. */
  #opening: Promise<unknown> | undefined
  readonly #pieces = new Pieces((pieces) => this.#grow(pieces))

  /** Begins with what an earlier brain told of the same conversation, where there is any. */
  constructor(peer: BrainPeer, target: ChatTarget, known: ChatSnapshot | undefined, retire?: () => void) {
    super({ ...(known ?? newChat), loading: true, loadingMore: false, pending: false, stopping: false })
    this.#peer = peer
    this.#target = target
    this.#retire = retire
  }

  /** Reads the messages, and follows what happens to them from the first call on. */
  readonly start = (): Promise<void> => {
    if (this.#subscriptions.length === 0) this.#subscriptions = this.#listen()
    return this.#read ?? this.reload()
  }

  readonly reload = (): Promise<void> => {
    const read = this.#readAll().finally(() => {
      if (this.#read === read) this.#read = undefined
    })
    return (this.#read = read)
  }

  /** Reads the messages before the first one. */
  readonly loadMore = async (signal: AbortSignal = this.#lifetime.signal): Promise<void> => {
    const { hasMore, loading, loadingMore, messages } = this.getSnapshot()
    const before = messages[0]?.id
    if (!hasMore || loading || loadingMore || before === undefined) return
    this.patch({ loadingMore: true, historyError: false })
    try {
      const page = await this.#readPage(PAGE_LENGTH, AbortSignal.any([signal, this.#lifetime.signal]), before)
      const { messages: current } = this.getSnapshot()
      // The messages may have been read anew meanwhile.
      if (current[0]?.id === before) this.patch({ messages: [...page, ...current], hasMore: page.length === PAGE_LENGTH })
    } catch (error) {
      if (!signal.aborted && !isDisconnected(error)) this.patch({ historyError: true })
    } finally {
      this.patch({ loadingMore: false })
    }
  }

  /**
   * Sends a message, shown while it is still on its way, and tells whether it arrived. The brain takes what comes twice under one
   * id for one message.
   */
  readonly send = async (outgoing: Outgoing, mode: SendMode = 'steer'): Promise<boolean> => {
    const { id, text, replyTo } = outgoing
    if (text.length > MAX_MESSAGE_TEXT) {
      this.patch({ requestError: { messageId: id, code: 'message_too_long' } })
      return false
    }
    const { runId, conversationId: topicId } = this.getSnapshot()
    const { botId } = this.#target
    const run = runId !== undefined && topicId !== undefined && mode !== 'queue' && !replyTo ? { botId, topicId, runId, mode } : undefined
    this.#show(ownMessage(outgoing, topicId, run))
    try {
      const added = run && (await addToRun(this.#peer, run, outgoing))
      if (added) this.#put(added)
      else await this.#sendAlone(outgoing)
      return true
    } catch (error) {
      this.#sending.delete(id)
      const { messages } = this.getSnapshot()
      this.patch({ messages: messages.filter((message) => message.id !== id), requestError: { messageId: id, code: failureCode(error) } })
      return false
    } finally {
      this.#sending.delete(id)
      this.patch({ pending: this.#sending.size > 0 })
      if (!this.isFollowed) this.unfollowed()
    }
  }

  /** Sends a text again, with files that are stored already. */
  readonly retry = (text: string, attachmentIds: readonly string[]): Promise<boolean> => {
    const files = this.getSnapshot().messages.flatMap(({ attachments = [] }) => attachments)
    const stored = attachmentIds.flatMap((id) => files.find((file) => file.id === id) ?? [])
    return this.send({ id: crypto.randomUUID(), text, files: [], stored })
  }

  readonly abort = async (): Promise<void> => {
    const { runId, stopping } = this.getSnapshot()
    if (runId === undefined || stopping) return
    this.patch({ stopping: true, stopError: false })
    try {
      await this.#peer.call('chat.abort', { runId })
    } catch {
      this.patch({ stopError: true })
    } finally {
      this.patch({ stopping: false })
    }
  }

  /** For a topic that hasn't begun. */
  readonly setBeginning = (change: { workplace?: FolderSelection; mode?: ExecutionMode }): void => {
    this.patch({ beginning: { ...this.getSnapshot().beginning, ...change } })
  }

  /** What was said about the last request has been read. */
  readonly dismissError = (): void => this.patch({ requestError: undefined, stopError: false })

  /** Nobody looks at it, and nothing is under way that only this session knows of. */
  readonly canEvict = (): boolean => {
    const { pending, messages } = this.getSnapshot()
    return !this.isFollowed && !pending && !messages.some(({ status }) => status === 'streaming')
  }

  readonly dispose = (): void => {
    if (this.#lifetime.signal.aborted) return
    this.#lifetime.abort()
    this.#pieces.dispose()
    for (const unsubscribe of this.#subscriptions) unsubscribe()
    this.#retire?.()
  }

  /** Whatever changes the messages, the run at work is that of the first reply that is still being written. */
  override patch(change: Partial<ChatSnapshot>): void {
    const { messages } = change
    if (!messages) return super.patch(change)
    const { requestError } = { ...this.getSnapshot(), ...change }
    super.patch({
      ...change,
      runId: messages.find(({ status }) => status === 'streaming')?.runId ?? undefined,
      // What seemed lost has arrived after all.
      requestError: messages.some(({ id }) => id === requestError?.messageId) ? undefined : requestError,
    })
  }

  protected override unfollowed(): void {
    // Whoever is drawn anew comes back at once.
    queueMicrotask(() => {
      if (this.canEvict()) this.dispose()
    })
  }

  get #topicId(): string | undefined {
    return this.#target.topicId ?? this.getSnapshot().conversationId
  }

  #show(message: Message): void {
    this.#sending.set(message.id, message)
    this.patch({ pending: true, requestError: undefined })
    this.#put(message)
  }

  async #sendAlone(outgoing: Outgoing): Promise<void> {
    await this.#opening?.catch(() => {})
    const { id, text, replyTo } = outgoing
    const topicId = this.#topicId
    const { workplace, mode } = this.getSnapshot().beginning
    const sent = this.#peer.call('chat.send', {
      botId: this.#target.botId,
      text,
      clientMessageId: id,
      ...filesOf(outgoing),
      ...(replyTo && { replyToMessageId: replyTo.id }),
      ...(topicId === undefined ? { newTopic: true as const, workplace, initialMode: mode } : { topicId }),
    })
    if (topicId === undefined) this.#opening = sent
    this.#take(await sent)
  }

  /** Shows what the answer tells of a message before its events do. */
  #take({ userMessageId, conversationId, attachments, quote, localReply }: ChatSent): void {
    if (conversationId !== undefined && this.#topicId === undefined) {
      // Until now, news of the Bot's other topics could have been of this one.
      const { messages } = this.getSnapshot()
      this.patch({ conversationId, messages: messages.filter((message) => ['', conversationId].includes(message.conversationId)) })
    }
    const sent = this.#sending.get(userMessageId)
    const shown = this.getSnapshot().messages.find(({ id }) => id === userMessageId)
    if (sent && shown === sent) {
      this.#put({
        ...sent,
        conversationId: conversationId ?? sent.conversationId,
        usage: quote ? { messageQuote: quote } : null,
        ...(attachments && { attachments }),
      })
    }
    if (localReply) this.#put(localReply)
    // A topic is named after its first message.
    if (!this.getSnapshot().topic?.title) this.#readTopic().catch(() => {})
  }

  async #readAll(): Promise<void> {
    const { signal } = this.#lifetime
    const isDraft = this.#target.draftId !== undefined && this.#topicId === undefined
    if (isDraft) return this.patch({ loading: false, historyReady: true })
    this.patch({ loading: true })
    try {
      // Whoever writes first has to know whether there is a topic, or begins another one.
      await Promise.all([this.#readNewest(PAGE_LENGTH), this.#readTopic()])
      this.patch({ loading: false, historyReady: true, historyError: false })
      await this.#completeFirstRun()
    } catch (error) {
      // Without a brain there is nothing to tell: the next one is asked again.
      if (!signal.aborted && !isDisconnected(error)) this.patch({ loading: false, historyError: true })
    }
  }

  async #readTopic(): Promise<void> {
    const { botId } = this.#target
    const topicId = this.#topicId
    const { signal } = this.#lifetime
    const read = async (): Promise<Topic | null | undefined> => {
      if (topicId !== undefined) return this.#peer.call('topics.metadata', { botId, topicId }, { signal })
      const [current] = await this.#peer.call('topics.list', { botId, currentOnly: true, limit: 1 }, { signal })
      return current
    }
    const topic = await read()
    if (signal.aborted) return
    const { topic: known, conversationId } = this.getSnapshot()
    this.patch({ topic: keepEqual(known, topic), conversationId: topic?.id ?? conversationId })
  }

  async #readNewest(length: number): Promise<void> {
    const { signal } = this.#lifetime
    const newest = await this.#readPage(length, signal)
    if (signal.aborted) return
    this.#pieces.flush()
    const { messages, hasMore, conversationId } = this.getSnapshot()
    const isWhole = newest.length < length
    const known = new Set(newest.map(({ id }) => id))
    const unknown = [...this.#sending.values()].filter(({ id }) => !known.has(id))
    const stored = messages.filter(({ id }) => !this.#sending.has(id) || known.has(id))
    const merged = withNewest(stored, newest, isWhole)
    this.patch({
      messages: unknown.length > 0 ? [...merged, ...unknown] : merged,
      conversationId: newest.at(-1)?.conversationId ?? conversationId,
      hasMore: merged.length > newest.length ? hasMore : !isWhole,
    })
  }

  #readPage(limit: number, signal: AbortSignal, before?: string): Promise<Message[]> {
    const params = { botId: this.#target.botId, topicId: this.#topicId, limit, before }
    return chatReadCache(this.#peer).read(
      'history',
      JSON.stringify(params),
      (reading) => this.#peer.call('chat.history', params, { signal: reading }),
      signal,
    )
  }

  /** A page may begin in the middle of what one run wrote, which is shown as a whole. */
  async #completeFirstRun(): Promise<void> {
    const [first] = this.getSnapshot().messages
    if (first?.role === 'assistant' && first.runId) await this.loadMore()
  }

  #listen(): readonly (() => void)[] {
    const peer = this.#peer
    const { botId } = this.#target
    return [
      peer.on('chat.message', (event) => {
        if (this.#matches(event)) this.#receive(event.message)
      }),
      peer.on('chat.delta', (event) => {
        if (this.#matches(event)) this.#pieces.add(event)
      }),
      peer.on('chat.attachments', (event) => {
        if (this.#matches(event)) this.#change(event.messageId, () => ({ attachments: event.attachments }))
      }),
      peer.on('chat.done', (event) => {
        const isCut = event.stopReason === 'aborted' || event.stopReason === 'approval_paused'
        if (this.#matches(event)) this.#end(event.messageId, (message) => ({ status: isCut ? 'aborted' : 'done', errorCode: null, usage: finalUsage(message, event.usage) }))
      }),
      peer.on('chat.error', (event) => {
        if (this.#matches(event)) this.#end(event.messageId, () => ({ status: event.code === 'aborted' ? 'aborted' : 'error', errorCode: event.code }))
      }),
      peer.on('sidebar.topicsChanged', (event) => this.#followTopic(event.conversationKey)),
      peer.on('sidebar.changed', ({ conversationKey, resetHistory }) => {
        this.#followTopic(conversationKey)
        if (!resetHistory || conversationKey !== `dm:${botId}`) return
        this.patch({ messages: [] })
        void this.reload()
      }),
    ]
  }

  #followTopic(conversationKey: string | undefined): void {
    if (conversationKey === `dm:${this.#target.botId}` && this.#topicId !== undefined) this.#readTopic().catch(() => {})
  }

  #matches({ botId, conversationId, groupId, threadId }: Route): boolean {
    if (botId !== this.#target.botId || groupId || threadId) return false
    const topicId = this.#topicId
    return topicId === undefined ? this.#sending.size > 0 : conversationId === topicId
  }

  #receive(message: Message): void {
    this.#pieces.flush()
    const known = this.getSnapshot().messages.find(({ id }) => id === message.id)
    this.#put(furtherOf(known, message))
  }

  #put(message: Message): void {
    const { messages } = this.getSnapshot()
    const index = messages.findIndex(({ id }) => id === message.id)
    this.patch({ messages: index < 0 ? [...messages, message] : messages.with(index, message) })
  }

  #change(id: string, change: (message: Message) => Partial<Message>): void {
    const message = this.getSnapshot().messages.findLast((candidate) => candidate.id === id)
    if (message) this.#put({ ...message, ...change(message) })
  }

  #end(id: string, change: (message: Message) => Partial<Message>): void {
    this.#pieces.flush()
    this.#change(id, change)
    // The steps of the run come with its messages. Without a topic, the brain would tell those of the Bot's current one.
    if (this.#topicId !== undefined) this.#readNewest(REFRESH_LENGTH).catch(() => {})
    if (!this.isFollowed) this.unfollowed()
  }

  #grow(pieces: readonly Piece[]): void {
    const messages = [...this.getSnapshot().messages]
    for (const piece of pieces) {
      const index = messages.findLastIndex(({ id }) => id === piece.messageId)
      const message = messages[index]
      if (message?.status === 'streaming') messages[index] = appendReplyDelta(message, piece)
    }
    this.patch({ messages })
  }
}

interface Route {
  botId?: string | undefined
  conversationId?: string | undefined
  groupId?: string | undefined
  threadId?: string | undefined
}

/** What a run recorded about its reply; the question that it answers stays known. */
function finalUsage(message: Message, usage: Message['usage'] = null): Message['usage'] {
  const answered = chatReplyTo(message)
  const told = typeof usage === 'object' && !Array.isArray(usage) ? usage : { usage }
  return { ...recordedFacts(message), ...told, ...(answered !== undefined && { chatReplyTo: answered }) }
}
