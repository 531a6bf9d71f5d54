import type { HostMethods } from '#contract/host/methods.ts'
import type { RoutineControl } from '#contract/routines/power.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Peer } from '#contract/rpc/peer.ts'
import type { ParamsInput } from '#contract/rpc/tables.ts'
import { untilAborted } from '#platform/base/wait.ts'

import type { Logger } from '../../log/logger.ts'
import type { ControlSource } from './controlSource.ts'

export type HostPeer = Peer<HostMethods, Record<never, never>>

/** What the brain's clients of the owner are made of. */
export interface HostLink {
  readonly peer: HostPeer
  readonly logger: Logger
  /** The owner's signals for routines. */
  readonly controls: ControlSource<RoutineControl>
}

export type Given<Method extends keyof HostMethods> = ParamsInput<HostMethods, Method>

/** Longer than the owner lets a dialog stay open. */
export const PICK_TIMEOUT_MS = 630_000

/** Lets a caller give up at once; the owner's work goes on, and its late answer is ignored. */
export async function cancellable<Result>(signal: AbortSignal | undefined, call: () => Promise<Result>): Promise<Result> {
  signal?.throwIfAborted()
  if (!signal) return call()
  try {
    return await untilAborted(call(), signal)
  } catch (error) {
    throw signal.aborted ? new RpcError(RpcErrorCodes.closed, 'host_operation_cancelled') : error
  }
}
