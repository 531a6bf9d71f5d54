/*
 * Keeps, for each peer, the runs that are compacting or reconnecting. Each status event adds,
 * renews or removes one run in a map, and the store then gets a new array made from it.
 */
import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'

import { perPeer } from '../../base/stores/perPeer.ts'
import { Store } from '../../base/stores/store.ts'

export type RunStatus = Payload<Events, 'chat.status'>

const MAX_RUNS = 128

/** What holds up the runs of one brain, by run. */
export const runStatuses = perPeer(
  (peer) => {
    const statuses = new Map<string, RunStatus>()
    const store = new Store<{ held: readonly RunStatus[] }>({ held: [] })
    const stop = peer.on('chat.status', (status) => {
      const { runId, messageId, state, compacting, reconnecting } = status
      if (!runId || !messageId) return
      const isHeld = state === 'running' && (compacting || reconnecting)
      // A status that changes nothing here leaves the store alone, so its readers aren't woken.
      if (!isHeld && !statuses.has(runId)) return
      if (isHeld) statuses.set(runId, status)
      else statuses.delete(runId)
      // A map keeps the order of insertion, and renewing a run doesn't move it, so the first key
      // was held longest.
      const [oldest] = statuses.keys()
      if (statuses.size > MAX_RUNS && oldest !== undefined) statuses.delete(oldest)
      store.patch({ held: [...statuses.values()] })
    })
    return { store, stop }
  },
  ({ stop }) => stop(),
)
