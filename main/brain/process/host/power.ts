/*
 * Joins the brain to the owner's power, tray and activity functions. Requests go out through the
 * peer, while the owner's signals come in through the shared control queue.
 */
import type { RoutineControl } from '#contract/routines/power.ts'

import type { ControlListener } from '../controlSource.ts'
import { cancellable, type Given, type HostLink } from '../hostLink.ts'

/**
 * Short, as this is only a reading of how long the computer has been idle.
 */
const ACTIVITY_TIMEOUT_MS = 2_000
const REMOTE_AWAKE_TIMEOUT_MS = 20_000

export const client = ({ peer, controls }: HostLink) => ({
  /** How long nobody has used the computer, before work that can wait begins. */
  memoryDreamActivity: (signal?: AbortSignal) =>
    peer.call('host.memoryDreamActivity', undefined, { signal, timeoutMs: ACTIVITY_TIMEOUT_MS }),
  remote: {
    keepAwake: (enabled: boolean, signal?: AbortSignal) =>
      peer.call('host.remote.keepAwake', { enabled }, { signal, timeoutMs: REMOTE_AWAKE_TIMEOUT_MS }),
  },
  routines: {
    keepAwake: (request: Given<'host.keepAwake'>, signal?: AbortSignal) =>
      cancellable(signal, () => peer.call('host.keepAwake', request)),
    updateTray: async (update: Given<'tray.update'>, signal?: AbortSignal) => {
      await cancellable(signal, () => peer.call('tray.update', update))
    },
    backgroundState: (signal?: AbortSignal) => cancellable(signal, () => peer.call('host.backgroundState')),
    /** The owner's signals, one after another. */
    onControl: (listener: ControlListener<RoutineControl>) => controls.subscribe(listener),
  },
})
