/*
 * Links two peers in memory, so that posting on one calls the other's listener within the same
 * call.
 */
import { createPeer, type Peer } from '#contract/rpc/peer.ts'
import type { EventTable, MethodTable } from '#contract/rpc/tables.ts'

/** Two peers that hear each other at once; the second plays the brain. */
export function connectedPeers<Methods extends MethodTable, Events extends EventTable>(
  methods: Methods,
  events: Events,
): [page: Peer<Methods, Events>, brain: Peer<Methods, Events>] {
  const listeners: ((message: unknown) => void)[] = []
  const port = (own: 0 | 1) => ({
    // Side 0 posts to slot 1 and the reverse; a message is dropped while the other side has no
    // listener.
    post: (message: unknown) => listeners[1 - own]?.(message),
    onMessage(listener: (message: unknown) => void) {
      listeners[own] = listener
      return () => {}
    },
  })
  return [createPeer(port(0), { methods, events }), createPeer(port(1), { methods, events })]
}
