/*
 * Exposes `veskbotIsland`, which hands incoming states to a listener and sends actions back.
 */
import { type IslandBridge, type IslandState, LIVE_ISLAND_ACTION, LIVE_ISLAND_READY, LIVE_ISLAND_STATE } from '#contract/desktop/island.ts'
import type { ShellBridge } from '#platform/shell/bridge/types.ts'

declare const shellBridge: ShellBridge

const island: IslandBridge = {
  onState(listener) {
    // Listens before it reports ready, so that a state sent in reply is not missed.
    shellBridge.on(LIVE_ISLAND_STATE, (state) => listener(state as IslandState))
    shellBridge.send(LIVE_ISLAND_READY)
  },
  act: (action) => shellBridge.send(LIVE_ISLAND_ACTION, action),
}
shellBridge.expose('veskbotIsland', island)
