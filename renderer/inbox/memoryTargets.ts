/*
 * Reads the memories of Bots on demand and keeps them, for each peer, in a store keyed by Bot id.
 * The hook asks for a read when a proposal's action needs one; the store queues the id, and up to
 * four loops drain the queue and patch each answer in.
 */
import { useEffect } from 'react'

import type { Memory } from '#contract/memory/memory.ts'
import type { MemoryProposal } from '#contract/memory/proposal.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { perPeer } from '../base/stores/perPeer.ts'
import { Store, useStore } from '../base/stores/store.ts'

const READERS = 4

interface Targets {
  memories?: readonly Memory[]
  loading: boolean
}

/** The memories of Bots whose proposals concern one of them; those that are known stay while they are read again. */
export class MemoryTargets extends Store<Readonly<Record<string, Targets>>> {
  readonly #peer: BrainPeer
  readonly #waiting: string[] = []
  #readers = 0

  constructor(peer: BrainPeer) {
    super({})
    this.#peer = peer
  }

  readonly read = (botId: string): void => {
    const known = this.getSnapshot()[botId]
    // An entry is loading from the moment it is queued, so an id that waits or is being read is
    // not queued twice.
    if (known?.loading) return
    this.patch({ [botId]: { ...known, loading: true } })
    this.#waiting.push(botId)
    if (this.#readers < READERS) void this.#readAll()
  }

  async #readAll(): Promise<void> {
    this.#readers++
    for (let botId = this.#waiting.shift(); botId !== undefined; botId = this.#waiting.shift()) {
      const memories = await this.#peer.call('memory.list', { botId }).catch(() => undefined)
      // One memory that is neither the user's nor this Bot's rejects the whole answer. The entry
      // then carries no memories, just as after a failed call.
      const isOwn = memories?.every((memory) => memory.scope === 'user' || memory.botId === botId)
      this.patch({ [botId]: { ...(isOwn && { memories }), loading: false } })
    }
    this.#readers--
  }
}

const targetsOf = perPeer((peer) => new MemoryTargets(peer))

/** What the Bot remembers, where the proposal is about something of that. */
export function useMemoryTargets(peer: BrainPeer, { botId, action }: MemoryProposal): Targets & { retry: () => void } {
  const targets = targetsOf(peer)
  const isWanted = action === 'update' || action === 'remove' || action === 'move'
  useEffect(() => {
    if (isWanted) targets.read(botId)
  }, [targets, botId, isWanted])
  const known = useStore(targets, (state) => state[botId])
  // The effect runs after the first render, so until the store has an entry a wanted read already
  // counts as loading.
  return { loading: isWanted, ...known, retry: () => targets.read(botId) }
}
