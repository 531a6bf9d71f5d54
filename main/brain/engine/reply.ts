import { errorCode } from '#platform/base/systemError.ts'

import type { Brain } from '../brain.ts'

/** Names a reply to everybody who follows it. */
export interface ReplyRoute {
  readonly botId: string
  readonly conversationId: string
  readonly runId: string
  readonly messageId: string
}

/** A crash costs this much of a reply; saving each piece would cost more than the pieces. */
const SAVE_INTERVAL_MS = 100
/** Each save writes the whole text, so that of a long one comes less often. */
const CHARACTERS_PER_MS = 200

/** The text of a reply while it is written: pages get each piece, the store gets it in steps. */
export class Reply {
  readonly route: ReplyRoute
  readonly #brain: Brain
  #text = ''
  /** Where the latest part begins; what stands before it was said on the way. */
  #partStart = 0
  #partEnded = false
  #saving: NodeJS.Timeout | undefined

  constructor(brain: Brain, route: ReplyRoute) {
    this.route = route
    this.#brain = brain
  }

  get text(): string {
    return this.#text
  }

  write(text: string): void {
    const newReply = this.#partEnded && this.#text !== ''
    if (newReply) this.#partStart = this.#text.length
    this.#partEnded = false
    this.#text += text
    this.#brain.emit('chat.delta', { ...this.route, text, ...(newReply && { newReply }) })
    this.#saving ??= setTimeout(() => this.#save(), Math.max(SAVE_INTERVAL_MS, this.#text.length / CHARACTERS_PER_MS))
  }

  /** What is written next is a new part. */
  endPart(): void {
    this.#partEnded = true
  }

  /** The last text is stored together with the reply's end, by whoever knows how it ended. */
  close(): void {
    clearTimeout(this.#saving)
  }

  /** What is recorded with the finished text. */
  facts(stopReason: string) {
    return { stopReason, ...(this.#partStart > 0 && { progressTextStart: this.#partStart }) }
  }

  #save(): void {
    this.#saving = undefined
    try {
      this.#brain.store.messages.update(this.route.messageId, { content: this.#text })
    } catch (error) {
      // The next save has all of it again.
      this.#brain.logger.warn({ module: 'run', event: 'reply_save_failed', runId: this.route.runId, code: errorCode(error) })
    }
  }
}
