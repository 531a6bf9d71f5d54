import type { Message } from '#contract/chat/message.ts'
import { replyProgressStart } from '#contract/chat/usage.ts'

export type ShownMessage = Pick<Message, 'id' | 'role' | 'content' | 'status' | 'errorCode' | 'createdAt'>

export interface ConversationState {
  /** Oldest first; missing until the history has been read. */
  messages?: readonly ShownMessage[]
  /** The run that answers at the moment. */
  runId?: string
}

/**
 * The messages on screen. A reply comes in hundreds of pieces a second and a screen shows sixty frames: pieces are
 * gathered and shown once a frame, and only the message that grows becomes a new object.
 */
export class Conversation {
  #state: ConversationState = {}
  readonly #listeners = new Set<() => void>()
  /** Messages of this page that the brain may not know yet. */
  readonly #sending = new Set<string>()
  readonly #pieces = new Map<string, string>()
  #frame = 0

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly read = (): ConversationState => this.#state

  /** Takes the stored messages, which hold every piece that has come so far. */
  load(stored: readonly (ShownMessage & Pick<Message, 'runId'>)[]): void {
    this.#pieces.clear()
    const known = new Set(stored.map(({ id }) => id))
    const unknown = (this.#state.messages ?? []).filter(({ id }) => this.#sending.has(id) && !known.has(id))
    const runId = stored.findLast(({ status }) => status === 'streaming')?.runId
    this.#show({ messages: [...stored, ...unknown], ...(runId && { runId }) })
  }

  /** Shows the person's message while it is still on its way. */
  send(id: string, content: string): void {
    this.#sending.add(id)
    this.put({ id, role: 'user', content, status: 'done', errorCode: null, createdAt: new Date().toISOString() })
  }

  sent(id: string): void {
    this.#sending.delete(id)
  }

  notSent(id: string): void {
    this.#sending.delete(id)
    this.#show({ ...this.#state, messages: (this.#state.messages ?? []).filter((message) => message.id !== id) })
  }

  put(message: ShownMessage): void {
    const messages = this.#state.messages ?? []
    const index = messages.findIndex(({ id }) => id === message.id)
    this.#show({ ...this.#state, messages: index < 0 ? [...messages, message] : messages.with(index, message) })
  }

  append(id: string, text: string): void {
    this.#pieces.set(id, (this.#pieces.get(id) ?? '') + text)
    this.#frame ||= requestAnimationFrame(() => this.#flush())
  }

  run(runId: string | null): void {
    const { messages } = this.#state
    this.#show({ ...(messages && { messages }), ...(runId && { runId }) })
  }

  end(id: string, result: Pick<ShownMessage, 'status' | 'errorCode'>): void {
    this.#flush()
    const message = this.#state.messages?.find((candidate) => candidate.id === id)
    if (message) this.put({ ...message, ...result })
  }

  #flush(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    if (this.#pieces.size === 0) return
    const messages = (this.#state.messages ?? []).map((message) => {
      const piece = this.#pieces.get(message.id)
      return piece === undefined ? message : { ...message, content: message.content + piece }
    })
    this.#pieces.clear()
    this.#show({ ...this.#state, messages })
  }

  #show(state: ConversationState): void {
    this.#state = state
    for (const listener of this.#listeners) listener()
  }
}

/** A stored message as it is shown: what was said on the way to an answer stands apart from it. */
export function asShown<Stored extends Message>(message: Stored): Stored {
  const { content } = message
  const start = replyProgressStart(message, content)
  return start === 0 ? message : { ...message, content: `${content.slice(0, start)}\n\n${content.slice(start)}` }
}
