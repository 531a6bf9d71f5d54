import type { Message } from '#contract/chat/message.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { waitRpc } from '../../base/waitRpc.ts'

/** What each kind of shared read answers. */
export interface ChatReads {
  history: Message[]
}

interface Lane<Answer> {
  answer: Promise<Answer>
  readers: number
  epoch: number
  signal: AbortSignal
  cancel: () => void
}

const MAX_LANES = 16
const LIMIT_MS = 30_000

/** After any of these, an answer that was asked for before may be out of date. */
const changes = [
  'bots.changed', 'providers.changed', 'sidebar.changed', 'chat.message', 'chat.attachments', 'chat.done', 'chat.error', 'chat.status', 'chat.tool',
] as const

/**
 * Joins reads of the same thing that run at the same time into one, which ends when its last reader gives up. It keeps no answer,
 * and gives none that was asked for before something changed to a reader who asks after that.
 */
export class ChatReadCache {
  readonly #lanes: { [Kind in keyof ChatReads]?: Map<string, Lane<ChatReads[Kind]>> } = {}
  readonly #lifetime = new AbortController()
  readonly #subscriptions: readonly (() => void)[]
  #open = 0
  #epoch = 0

  constructor(peer: BrainPeer) {
    this.#subscriptions = changes.map((event) => peer.on(event, () => void (this.#epoch += 1)))
  }

  async read<Kind extends keyof ChatReads>(
    kind: Kind,
    key: string,
    operation: (signal: AbortSignal) => Promise<ChatReads[Kind]>,
    signal: AbortSignal,
  ): Promise<ChatReads[Kind]> {
    signal.throwIfAborted()
    this.#lifetime.signal.throwIfAborted()
    const lanes: Map<string, Lane<ChatReads[Kind]>> = (this.#lanes[kind] ??= new Map())
    const running = lanes.get(key)
    const lane = running && !running.signal.aborted && running.epoch === this.#epoch ? running : this.#openLane(lanes, key, operation)
    lane.readers += 1
    try {
      return await waitRpc(() => lane.answer, AbortSignal.any([signal, lane.signal]))
    } finally {
      lane.readers -= 1
      if (lane.readers === 0) lane.cancel()
    }
  }

  dispose(): void {
    this.#lifetime.abort()
    for (const unsubscribe of this.#subscriptions) unsubscribe()
  }

  #openLane<Answer>(lanes: Map<string, Lane<Answer>>, key: string, operation: (signal: AbortSignal) => Promise<Answer>): Lane<Answer> {
    const last = lanes.get(key)
    if (!last && this.#open >= MAX_LANES) throw new Error('Read capacity reached')
    const canceled = new AbortController()
    const signal = AbortSignal.any([canceled.signal, this.#lifetime.signal, AbortSignal.timeout(LIMIT_MS)])
    const run = async (): Promise<Answer> => {
      try {
        // One that was given up may still be at work.
        if (last?.signal.aborted) await last.answer.catch(() => {})
        signal.throwIfAborted()
        return await operation(signal)
      } finally {
        this.#open -= 1
        if (lanes.get(key) === lane) lanes.delete(key)
      }
    }
    this.#open += 1
    const lane: Lane<Answer> = { answer: Promise.resolve().then(run), readers: 0, epoch: this.#epoch, signal, cancel: () => canceled.abort() }
    lanes.set(key, lane)
    return lane
  }
}

export const chatReadCache = perPeer((peer) => new ChatReadCache(peer), (cache) => cache.dispose())
