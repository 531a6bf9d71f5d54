import type { BrainPeer } from '../rpc.ts'

const endings = new WeakMap<BrainPeer, Set<() => void>>()

/** Something that the pages keep once for each peer to the brain: made when it is first asked for, and disposed of with the peer. */
export function perPeer<Kept extends object>(make: (peer: BrainPeer) => Kept, dispose?: (kept: Kept) => void): (peer: BrainPeer) => Kept {
  const all = new WeakMap<BrainPeer, Kept>()
  return (peer) => {
    const known = all.get(peer)
    if (known) return known
    const kept = make(peer)
    all.set(peer, kept)
    if (dispose) endings.set(peer, (endings.get(peer) ?? new Set()).add(() => dispose(kept)))
    return kept
  }
}

/** To be called by whoever disposes of the peer. */
export function disposeStores(peer: BrainPeer): void {
  for (const end of endings.get(peer) ?? []) end()
  endings.delete(peer)
}
