import type { HostMethods } from '#contract/host/methods.ts'
import type { RoutineControl } from '#contract/routines/power.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Peer } from '#contract/rpc/peer.ts'
import type { ParamsInput } from '#contract/rpc/tables.ts'
import { untilAborted } from '#platform/base/wait.ts'

import type { Logger } from '../../log/logger.ts'
import type { ControlListener, ControlSource } from './controlSource.ts'
import { createSecrets } from './hostSecrets.ts'

export type HostPeer = Peer<HostMethods, Record<never, never>>

type Given<Method extends keyof HostMethods> = ParamsInput<HostMethods, Method>

/** Longer than the owner lets a dialog stay open. */
const PICK_TIMEOUT_MS = 630_000
const ACTIVITY_TIMEOUT_MS = 2_000
const REMOTE_AWAKE_TIMEOUT_MS = 20_000

export type BrainHost = ReturnType<typeof createBrainHost>

/** What the brain asks of the desktop, which only its owner reaches. A caller that gives up leaves the owner's work running. */
export function createBrainHost(peer: HostPeer, logger: Logger, controls: ControlSource<RoutineControl>) {
  return {
    secrets: createSecrets(peer, logger),
    /** Credentials from the environment that the application was started with; the brain's own holds none. */
    env: {
      detect: () => peer.call('host.env.detect'),
      read: async (name: string) => await peer.call('host.env.read', { name }) ?? undefined,
    },
    pickFolder: (signal?: AbortSignal, options?: Given<'host.pickFolder'>) =>
      cancellable(signal, () => peer.call('host.pickFolder', options, { timeoutMs: PICK_TIMEOUT_MS })),
    pickFile: (signal?: AbortSignal, options?: Given<'host.pickFile'>) =>
      cancellable(signal, () => peer.call('host.pickFile', options, { timeoutMs: PICK_TIMEOUT_MS })),
    skills: {
      pickFile: (signal?: AbortSignal) =>
        cancellable(signal, () => peer.call('host.skills.pickFile', undefined, { timeoutMs: PICK_TIMEOUT_MS })),
      takeDrop: (dropId: string, signal?: AbortSignal) => peer.call('host.skills.takeDrop', { dropId }, { signal }),
    },
    openPath: async (request: Given<'host.openPath'>, signal?: AbortSignal) => {
      await cancellable(signal, () => peer.call('host.openPath', request))
    },
    revealPath: async (request: Given<'host.revealPath'>, signal?: AbortSignal) => {
      await cancellable(signal, () => peer.call('host.revealPath', request))
    },
    openExternal: async (url: string, signal?: AbortSignal) => {
      await cancellable(signal, () => peer.call('host.openExternal', { url }))
    },
    notify: (notice: Given<'host.notify'>, signal?: AbortSignal) => cancellable(signal, () => peer.call('host.notify', notice)),
    /** How long nobody has used the computer, before work that can wait begins. */
    memoryDreamActivity: (signal?: AbortSignal) =>
      peer.call('host.memoryDreamActivity', undefined, { signal, timeoutMs: ACTIVITY_TIMEOUT_MS }),
    setLoginItem: async (openAtLogin: boolean) => {
      await peer.call('host.setLoginItem', { openAtLogin })
    },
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
  }
}

async function cancellable<Result>(signal: AbortSignal | undefined, call: () => Promise<Result>): Promise<Result> {
  signal?.throwIfAborted()
  if (!signal) return call()
  try {
    return await untilAborted(call(), signal)
  } catch (error) {
    throw signal.aborted ? new RpcError(RpcErrorCodes.closed, 'host_operation_cancelled') : error
  }
}
