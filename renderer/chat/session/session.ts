import { MAX_MESSAGE_TEXT } from '#contract/chat/limits.ts'
import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'

import { type BrainPeer, isDisconnected } from '../../base/rpc.ts'
import { Store } from '../../base/stores/store.ts'
import { keepRecords } from '../../base/stores/unchanged.ts'
import type { Outgoing } from '../../common/composerDrafts.ts'
import { failureCode } from '../../common/failureText.ts'
import { chatReadCache } from './readCache.ts'
import { type ChatSnapshot, type ChatTarget, newChat } from './snapshot.ts'

const HISTORY_LENGTH = 200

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
  readonly #sending = new Set<string>()
  #pieces: Piece[] = []
  #frame = 0

  /** Begins with what an earlier brain told of the same conversation, where there is any. */
  constructor(peer: BrainPeer, target: ChatTarget, known: ChatSnapshot | undefined, retire?: () => void) {
    super({ ...(known ?? newChat), loading: true, pending: false })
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
    const read = this.#readHistory().finally(() => {
      if (this.#read === read) this.#read = undefined
    })
    return (this.#read = read)
  }

  /**
   * Sends a text, shown while it is still on its way, and tells whether it arrived. The brain takes what comes twice under one
   * id for one message.
   */
  readonly send = async ({ id, text, files, stored, replyTo }: Outgoing): Promise<boolean> => {
    if (text.length > MAX_MESSAGE_TEXT) {
      this.patch({ requestError: { messageId: id, code: 'message_too_long' } })
      return false
    }
    const { botId } = this.#target
    const topicId = this.#topicId
    this.#sending.add(id)
    this.patch({ pending: true, requestError: undefined })
    const now = new Date().toISOString()
    this.#put({
      id, conversationId: topicId ?? '', role: 'user', content: text, status: 'done', runId: null, errorCode: null,
      usage: null, attachments: [...stored], createdAt: now, updatedAt: now,
    })
    try {
      const sent = await this.#peer.call('chat.send', {
        botId,
        text,
        clientMessageId: id,
        ...(files.length > 0 && { attachments: files.map(({ input }) => input) }),
        ...(stored.length > 0 && { attachmentIds: stored.map((file) => file.id) }),
        ...(replyTo && { replyToMessageId: replyTo.id }),
        ...(topicId !== undefined && { topicId }),
        ...(this.#isDraft && { newTopic: true }),
      })
      this.patch({ conversationId: sent.conversationId ?? this.getSnapshot().conversationId })
      return true
    } catch (error) {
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
  readonly retry = async (text: string, attachmentIds: readonly string[]): Promise<boolean> => {
    const files = this.getSnapshot().messages.flatMap(({ attachments = [] }) => attachments)
    const stored = attachmentIds.flatMap((id) => files.find((file) => file.id === id) ?? [])
    return this.send({ id: crypto.randomUUID(), text, files: [], stored })
  }

  readonly abort = async (): Promise<void> => {
    const { runId } = this.getSnapshot()
    // What comes of it shows in the reply.
    if (runId) await this.#peer.call('chat.abort', { runId }).catch(() => {})
  }

  /** Nobody looks at it, and nothing is under way that only this session knows of. */
  readonly canEvict = (): boolean => {
    const { pending, messages } = this.getSnapshot()
    return !this.isFollowed && !pending && !messages.some(({ status }) => status === 'streaming')
  }

  readonly dispose = (): void => {
    if (this.#lifetime.signal.aborted) return
    this.#lifetime.abort()
    cancelAnimationFrame(this.#frame)
    for (const unsubscribe of this.#subscriptions) unsubscribe()
    this.#retire?.()
  }

  protected override unfollowed(): void {
    // Whoever is drawn anew comes back at once.
    queueMicrotask(() => {
      if (this.canEvict()) this.dispose()
    })
  }

  get #isDraft(): boolean {
    return this.#target.draftId !== undefined && this.getSnapshot().conversationId === undefined
  }

  /** Named only where the conversation need not be the Bot's current one. */
  get #topicId(): string | undefined {
    const { topicId, draftId } = this.#target
    return topicId ?? (draftId === undefined ? undefined : this.getSnapshot().conversationId)
  }

  async #readHistory(): Promise<void> {
    const { signal } = this.#lifetime
    if (this.#isDraft) return this.patch({ loading: false, historyReady: true })
    this.patch({ loading: true })
    try {
      const params = { botId: this.#target.botId, topicId: this.#topicId, limit: HISTORY_LENGTH }
      const stored = await chatReadCache(this.#peer).read(
        'history',
        JSON.stringify(params),
        (reading) => this.#peer.call('chat.history', params, { signal: reading }),
        signal,
      )
      if (!signal.aborted) this.#load(stored)
    } catch (error) {
      // Without a brain there is nothing to tell: the next one is asked again.
      if (!signal.aborted && !isDisconnected(error)) this.patch({ loading: false, historyError: true })
    }
  }

  /** Takes the stored messages, which hold every piece that has come so far. */
  #load(stored: readonly Message[]): void {
    this.#pieces = []
    const { messages, conversationId } = this.getSnapshot()
    const known = new Set(stored.map(({ id }) => id))
    const unknown = messages.filter(({ id }) => this.#sending.has(id) && !known.has(id))
    this.patch({
      messages: keepRecords<Message>(messages, [...stored, ...unknown], ({ id }) => id),
      runId: stored.findLast(({ status }) => status === 'streaming')?.runId ?? undefined,
      conversationId: stored.at(-1)?.conversationId ?? conversationId,
      hasMore: stored.length === HISTORY_LENGTH,
      loading: false,
      historyReady: true,
      historyError: false,
    })
  }

  #listen(): readonly (() => void)[] {
    const peer = this.#peer
    return [
      peer.on('chat.message', (event) => {
        if (this.#matches(event)) this.#put(event.message)
      }),
      peer.on('chat.delta', (event) => {
        if (this.#matches(event)) this.#append(event)
      }),
      peer.on('chat.done', (event) => {
        if (this.#matches(event)) this.#end(event.messageId, { status: event.stopReason === 'aborted' ? 'aborted' : 'done', errorCode: null })
      }),
      peer.on('chat.error', (event) => {
        if (this.#matches(event)) this.#end(event.messageId, { status: 'error', errorCode: event.code })
      }),
      peer.on('chat.status', (event) => {
        if (this.#matches(event)) this.patch({ runId: event.runId ?? undefined })
      }),
    ]
  }

  #matches({ botId, conversationId, groupId, threadId }: Route): boolean {
    const topicId = this.#target.topicId ?? this.getSnapshot().conversationId
    if (botId !== this.#target.botId || groupId || threadId) return false
    return topicId === undefined ? !this.#isDraft || this.#sending.size > 0 : conversationId === topicId
  }

  #put(message: Message): void {
    const { messages } = this.getSnapshot()
    const index = messages.findIndex(({ id }) => id === message.id)
    this.patch({ messages: index < 0 ? [...messages, message] : messages.with(index, message) })
  }

  #append(piece: Piece): void {
    const last = this.#pieces.at(-1)
    if (last?.messageId === piece.messageId && !piece.newReply) this.#pieces.splice(-1, 1, { ...last, text: last.text + piece.text })
    else this.#pieces.push(piece)
    this.#frame ||= requestAnimationFrame(() => this.#flush())
  }

  #end(id: string, result: Pick<Message, 'status' | 'errorCode'>): void {
    this.#flush()
    const message = this.getSnapshot().messages.find((candidate) => candidate.id === id)
    if (message) this.#put({ ...message, ...result })
    if (!this.isFollowed) this.unfollowed()
  }

  #flush(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    if (this.#pieces.length === 0) return
    const grown = [...this.getSnapshot().messages]
    for (const piece of this.#pieces) {
      const index = grown.findLastIndex(({ id }) => id === piece.messageId)
      const message = grown[index]
      if (message) grown[index] = appendReplyDelta(message, piece)
    }
    this.#pieces = []
    this.patch({ messages: grown })
  }
}

type Piece = Pick<Payload<Events, 'chat.delta'>, 'messageId' | 'text' | 'newReply'>

interface Route {
  botId?: string | undefined
  conversationId?: string | undefined
  groupId?: string | undefined
  threadId?: string | undefined
}

/** A reply with the next piece of its text. What came before a new part was only said on the way. */
export function appendReplyDelta(message: Message, { text, newReply }: { text: string; newReply?: boolean | undefined }): Message {
  const { content } = message
  const usage = newReply ? { ...recordedFacts(message), progressTextStart: content.length } : message.usage
  return { ...message, content: content + text, usage }
}
