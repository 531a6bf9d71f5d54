import type { ChatSent } from '#contract/app/chat.ts'
import { chatReplyTo } from '#contract/chat/additions.ts'
import { MAX_MESSAGE_TEXT } from '#contract/chat/limits.ts'
import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import type { ExecutionMode } from '#contract/execution/mode.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'

import { type BrainPeer, isDisconnected } from '../../base/rpc.ts'
import { Store } from '../../base/stores/store.ts'
import type { Outgoing } from '../../common/composerDrafts.ts'
import { failureCode } from '../../common/failureText.ts'
import { ownMessage, type RunTarget } from './delivery.ts'
import { appendReplyDelta, furtherOf, withNewest } from './history.ts'
import { type Piece, Pieces } from './pieces.ts'
import { type ChatSnapshot, newChat } from './snapshot.ts'

const PAGE_LENGTH = 100
/** Enough for all that one run has written, as a rule. */
const REFRESH_LENGTH = 30

export interface SessionOptions {
  peer: BrainPeer
  /** What an earlier brain told of the same conversation. */
  known?: ChatSnapshot | undefined
  retire?: (() => void) | undefined
}

/** Where news of a chat belongs. */
export interface Route {
  botId?: string | undefined
  conversationId?: string | undefined
  groupId?: string | undefined
  threadId?: string | undefined
}

/**
 * One conversation, with a Bot or a group of them, as one brain tells it. Replies come in hundreds of pieces a second and a
 * screen shows sixty frames: pieces are gathered and shown once a frame, and only the message that grows becomes a new object.
 */
export abstract class ConversationSession extends Store<ChatSnapshot> {
  protected readonly peer: BrainPeer
  protected readonly lifetime = new AbortController()
  /** Messages of this page that the brain may not know yet. */
  protected readonly sending = new Map<string, Message>()
  readonly #retire: (() => void) | undefined
  #subscriptions: readonly (() => void)[] = []
  #read: Promise<void> | undefined
  readonly #pieces = new Pieces((pieces) => this.#grow(pieces))

  constructor({ peer, known, retire }: SessionOptions) {
    super({ ...(known ?? newChat), loading: true, loadingMore: false, pending: false, stopping: false })
    this.peer = peer
    this.#retire = retire
  }

  /** The newest messages, or those before one; oldest first. */
  protected abstract readPage(limit: number, signal: AbortSignal, before?: string): Promise<Message[]>

  /** Reads what there is to know about the topic besides its messages. */
  protected abstract readTopic(): Promise<void>

  /** Whether news is of this conversation. */
  protected abstract matches(route: Route): boolean

  /** The topic that messages are read from; none while it is still to begin. */
  protected abstract get topicId(): string | undefined

  /** It begins with its first message, so there is nothing to read. */
  protected abstract get isDraft(): boolean

  /** Reads the messages, and follows what happens to them from the first call on. */
  readonly start = (): Promise<void> => {
    if (this.#subscriptions.length === 0) this.#subscriptions = this.listen()
    return this.#read ?? this.reload()
  }

  readonly reload = (): Promise<void> => {
    const read = this.#readAll().finally(() => {
      if (this.#read === read) this.#read = undefined
    })
    return (this.#read = read)
  }

  /** Reads the messages before the first one. */
  readonly loadMore = async (signal: AbortSignal = this.lifetime.signal): Promise<void> => {
    const { hasMore, loading, loadingMore, messages } = this.getSnapshot()
    const before = messages[0]?.id
    if (!hasMore || loading || loadingMore || before === undefined) return
    this.patch({ loadingMore: true, historyError: false })
    try {
      const page = await this.readPage(PAGE_LENGTH, AbortSignal.any([signal, this.lifetime.signal]), before)
      const { messages: current } = this.getSnapshot()
      // The messages may have been read anew meanwhile.
      if (current[0]?.id === before) this.patch({ messages: [...page, ...current], hasMore: page.length === PAGE_LENGTH })
    } catch (error) {
      if (!signal.aborted && !isDisconnected(error)) this.patch({ historyError: true })
    } finally {
      this.patch({ loadingMore: false })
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
    if (this.lifetime.signal.aborted) return
    this.lifetime.abort()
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

  /**
   * Shows a message while it is still on its way, and tells whether it arrived. The brain takes what comes twice under one id for
   * one message.
   */
  protected async deliver(outgoing: Outgoing, run: RunTarget | undefined, send: () => Promise<unknown>): Promise<boolean> {
    const { id, text } = outgoing
    if (text.length > MAX_MESSAGE_TEXT) {
      this.patch({ requestError: { messageId: id, code: 'message_too_long' } })
      return false
    }
    const message = ownMessage(outgoing, this.topicId, run)
    this.sending.set(id, message)
    this.patch({ pending: true, requestError: undefined })
    this.put(message)
    try {
      await send()
      return true
    } catch (error) {
      this.sending.delete(id)
      const { messages } = this.getSnapshot()
      this.patch({ messages: messages.filter((known) => known.id !== id), requestError: { messageId: id, code: failureCode(error) } })
      return false
    } finally {
      this.sending.delete(id)
      this.patch({ pending: this.sending.size > 0 })
      if (!this.isFollowed) this.unfollowed()
    }
  }

  /** Shows what the answer tells of a message before its events do. */
  protected takeReceipt({ userMessageId, conversationId, attachments, quote, localReply }: ChatSent): void {
    const sent = this.sending.get(userMessageId)
    const shown = this.getSnapshot().messages.find(({ id }) => id === userMessageId)
    if (sent && shown === sent) {
      this.put({
        ...sent,
        conversationId: conversationId ?? sent.conversationId,
        usage: quote ? { messageQuote: quote } : null,
        ...(attachments && { attachments }),
      })
    }
    if (localReply) this.put(localReply)
  }

  protected put(message: Message): void {
    const { messages } = this.getSnapshot()
    const index = messages.findIndex(({ id }) => id === message.id)
    this.patch({ messages: index < 0 ? [...messages, message] : messages.with(index, message) })
  }

  /** Reads the newest messages again. */
  protected refresh(): void {
    this.#readNewest(REFRESH_LENGTH).catch(() => {})
  }

  protected listen(): readonly (() => void)[] {
    const { peer } = this
    return [
      peer.on('chat.message', (event) => {
        if (this.matches(event)) this.#receive(event.message)
      }),
      peer.on('chat.delta', (event) => {
        if (this.matches(event)) this.#pieces.add(event)
      }),
      peer.on('chat.attachments', (event) => {
        if (this.matches(event)) this.#change(event.messageId, () => ({ attachments: event.attachments }))
      }),
      peer.on('chat.done', (event) => {
        const isCut = event.stopReason === 'aborted' || event.stopReason === 'approval_paused'
        if (this.matches(event)) this.#end(event.messageId, (message) => ({ status: isCut ? 'aborted' : 'done', errorCode: null, usage: finalUsage(message, event.usage) }))
      }),
      peer.on('chat.error', (event) => {
        if (this.matches(event)) this.#end(event.messageId, () => ({ status: event.code === 'aborted' ? 'aborted' : 'error', errorCode: event.code }))
      }),
    ]
  }

  async #readAll(): Promise<void> {
    const { signal } = this.lifetime
    if (this.isDraft) return this.patch({ loading: false, historyReady: true })
    this.patch({ loading: true })
    try {
      // Whoever writes first has to know whether there is a topic, or begins another one.
      await Promise.all([this.#readNewest(PAGE_LENGTH), this.readTopic()])
      this.patch({ loading: false, historyReady: true, historyError: false })
      await this.#completeFirstRun()
    } catch (error) {
      // Without a brain there is nothing to tell: the next one is asked again.
      if (!signal.aborted && !isDisconnected(error)) this.patch({ loading: false, historyError: true })
    }
  }

  async #readNewest(length: number): Promise<void> {
    const { signal } = this.lifetime
    const newest = await this.readPage(length, signal)
    if (signal.aborted) return
    this.#pieces.flush()
    const { messages, hasMore, conversationId } = this.getSnapshot()
    const isWhole = newest.length < length
    const known = new Set(newest.map(({ id }) => id))
    const unknown = [...this.sending.values()].filter(({ id }) => !known.has(id))
    const stored = messages.filter(({ id }) => !this.sending.has(id) || known.has(id))
    const merged = withNewest(stored, newest, isWhole)
    this.patch({
      messages: unknown.length > 0 ? [...merged, ...unknown] : merged,
      conversationId: newest.at(-1)?.conversationId ?? conversationId,
      hasMore: merged.length > newest.length ? hasMore : !isWhole,
    })
  }

  /** A page may begin in the middle of what one run wrote, which is shown as a whole. */
  async #completeFirstRun(): Promise<void> {
    const [first] = this.getSnapshot().messages
    if (first?.role === 'assistant' && first.runId) await this.loadMore()
  }

  #receive(message: Message): void {
    this.#pieces.flush()
    const known = this.getSnapshot().messages.find(({ id }) => id === message.id)
    this.put(furtherOf(known, message))
  }

  #change(id: string, change: (message: Message) => Partial<Message>): void {
    const message = this.getSnapshot().messages.findLast((candidate) => candidate.id === id)
    if (message) this.put({ ...message, ...change(message) })
  }

  #end(id: string, change: (message: Message) => Partial<Message>): void {
    this.#pieces.flush()
    this.#change(id, change)
    // The steps of the run come with its messages. Without a topic, the brain would tell those of the current one.
    if (this.topicId !== undefined) this.refresh()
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

/** What a run recorded about its reply; the question that it answers stays known. */
function finalUsage(message: Message, usage: Message['usage'] = null): Message['usage'] {
  const answered = chatReplyTo(message)
  const told = typeof usage === 'object' && !Array.isArray(usage) ? usage : { usage }
  return { ...recordedFacts(message), ...told, ...(answered !== undefined && { chatReplyTo: answered }) }
}
