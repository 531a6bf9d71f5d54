import type { Approval } from '#contract/approvals/approval.ts'

import { isDisconnected, type BrainPeer } from '../base/rpc.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'
import { keepEqual } from '../base/stores/unchanged.ts'

const MAX_REQUESTS = 500

/** What a Bot asked the person for: all that waits for an answer, and what was answered while somebody looked. */
export class Requests {
  readonly #peer: BrainPeer
  readonly #botId: string
  readonly #changed: (failed: boolean) => void
  readonly #all = new Map<string, Approval>()
  /** Only the newest read may say what waits. */
  #read: AbortController | undefined
  /** How much was heard of requests: a read that something happened during would undo it. */
  #heard = 0

  constructor(peer: BrainPeer, botId: string, changed: (failed: boolean) => void) {
    this.#peer = peer
    this.#botId = botId
    this.#changed = changed
  }

  get all(): readonly Approval[] {
    return [...this.#all.values()]
  }

  readonly start = (): (() => void) => {
    const read = (): void => void this.refresh().catch(() => {})
    const subscriptions = [
      this.#peer.on('approval.requested', (approval) => {
        if (approval.botId !== this.#botId) return
        this.#heard++
        const known = this.#all.get(approval.id)
        if (!known || known.status === 'pending') this.#all.set(approval.id, approval)
        this.#publish()
      }),
      this.#peer.on('approval.resolved', ({ id, ...ending }) => {
        this.#heard++
        const known = this.#all.get(id)
        if (!known) return
        this.#all.set(id, { ...known, ...ending })
        this.#publish()
      }),
      this.#peer.on('chat.done', read),
      this.#peer.on('chat.error', read),
    ]
    read()
    return () => {
      this.#read?.abort()
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }

  /** Reads all that waits for an answer; rejects when it can't be read. */
  readonly refresh = async (): Promise<void> => {
    this.#read?.abort()
    const { signal } = (this.#read = new AbortController())
    try {
      let waiting: Approval[]
      let heard: number
      do {
        heard = this.#heard
        waiting = await readUpTo<Approval>(Infinity, (last, limit) =>
          this.#peer.call('approvals.pending', { botId: this.#botId, before: last?.id, limit }, { signal }))
        signal.throwIfAborted()
      } while (heard !== this.#heard)
      const ids = new Set(waiting.map(({ id }) => id))
      for (const { id, status } of this.all) if (status === 'pending' && !ids.has(id)) this.#all.delete(id)
      for (const approval of waiting) this.#all.set(approval.id, keepEqual(this.#all.get(approval.id), approval))
      this.#publish()
    } catch (error) {
      // A newer read, or none any longer, has the word.
      if (signal.aborted) return
      if (!isDisconnected(error)) this.#changed(true)
      throw error
    }
  }

  #publish(): void {
    const over = this.#all.size - MAX_REQUESTS
    if (over > 0) for (const { id } of this.all.filter(({ status }) => status !== 'pending').slice(0, over)) this.#all.delete(id)
    this.#changed(false)
  }
}
