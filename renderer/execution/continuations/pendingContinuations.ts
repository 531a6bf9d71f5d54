/*
 * Keeps, for one peer, how many interrupted pieces of work wait in each conversation. A paged list
 * gives the starting point and events keep it current, with an event winning over the list.
 */
import type { BrainPeer } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { Store } from '../../base/stores/store.ts'

const RETRY_MS = 5000

/** In which topics work waits that was to go on by itself when the program was interrupted. */
class PendingContinuations extends Store<Readonly<Record<string, number>>> {
  readonly #peer: BrainPeer
  readonly #lifetime = new AbortController()
  readonly #unsubscribe: () => void
  /** What an event told is newer than the list. */
  readonly #told = new Set<string>()
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(peer: BrainPeer) {
    super({})
    this.#peer = peer
    // Subscribed before the reading starts, so a change during it isn't missed.
    this.#unsubscribe = peer.on('continuations.pending', ({ conversationId, count }) => {
      this.#told.add(conversationId)
      this.patch({ [conversationId]: count })
    })
    void this.#read()
  }

  dispose(): void {
    // Aborted first, so that a reading that fails because of it sets no new timer.
    this.#lifetime.abort()
    this.#unsubscribe()
    clearTimeout(this.#timer)
  }

  /**
   * After a failure it begins again at the first page. Conversations told by an event in the
   * meantime are skipped on every page, since the list may be older than the event.
   */
  async #read(): Promise<void> {
    const { signal } = this.#lifetime
    try {
      let after: string | null = null
      do {
        const page: { items: { conversationId: string; count: number }[]; nextAfter: string | null } =
          await this.#peer.call('continuations.list', after === null ? {} : { after }, { signal })
        this.patch(Object.fromEntries(page.items.filter(({ conversationId }) => !this.#told.has(conversationId)).map(({ conversationId, count }) => [conversationId, count])))
        after = page.nextAfter
      } while (after !== null)
    } catch {
      if (!signal.aborted) this.#timer = setTimeout(() => void this.#read(), RETRY_MS)
    }
  }
}

/**
 * Called with the peer on each render of the prompt, so the same peer has to yield the same store.
 */
export const pendingContinuations = perPeer((peer) => new PendingContinuations(peer), (pending) => pending.dispose())
