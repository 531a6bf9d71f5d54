import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { IndependentBackgroundStateSchema } from '#contract/wire/ownerState.ts'

import { type BackgroundConnection, connectBackground } from './connection.ts'
import { findDescriptor, ownerGone, readDescriptor } from './descriptor.ts'
import { processAlive } from './processes.ts'
import { runtimeFolder } from './runtimeFolder.ts'
import { startupFailureCode } from './startupFailureCode.ts'
import { createStartupWake, watchFolder } from './startupWake.ts'

export type StopStep = 'reconnect' | 'detach' | 'stop_service' | 'exit_wait'

export class BackgroundStopError extends Error {
  override readonly name = 'BackgroundStopError'
  readonly step: StopStep
  readonly reason: string

  constructor(step: StopStep, reason: string) {
    super(`${step}:${reason}`)
    this.step = step
    this.reason = reason
  }
}

export interface DrainOptions {
  dataDir: string
  connection: BackgroundConnection
  attached: boolean
  /** The service is to end, whatever its exit behaviour says. */
  explicitStop: boolean
  /** The deadline of it all. */
  signal: AbortSignal
  phase?: (name: 'detach_started' | 'stop_requested' | 'exit_confirmed') => void
  /** Given when the connection was lost. */
  reconnect?: (signal: AbortSignal) => Promise<BackgroundConnection>
}

const EXIT_MS = 100_000
const EXIT_POLL_MS = 25

/** What an interface does with its owner when it exits. The connection stays open; closing it is the caller's. */
export async function drainBackgroundOwner(options: DrainOptions): Promise<'stopped' | 'detached' | 'unattached'> {
  const { dataDir, attached, explicitStop, signal, phase, reconnect } = options
  let step: StopStep = 'reconnect'
  try {
    const connection = reconnect ? await reconnectOrExit(options, reconnect) : options.connection
    if (!connection) return 'stopped'
    if (!attached && !explicitStop) return 'unattached'
    try {
      if (!explicitStop) {
        step = 'detach'
        phase?.('detach_started')
        const state = IndependentBackgroundStateSchema.parse(await connection.control({ type: 'detach' }, signal))
        if (state.effectiveExitBehavior !== 'stop') return 'detached'
      }
      step = 'stop_service'
      await connection.control({ type: 'stop-service' }, signal)
    } catch (error) {
      if (signal.aborted || !isStopping(error)) throw error
    }
    phase?.('stop_requested')
    step = 'exit_wait'
    await waitBackgroundExit(dataDir, connection.descriptor.pid, signal)
    phase?.('exit_confirmed')
    return 'stopped'
  } catch (error) {
    throw new BackgroundStopError(step, reasonOf(error, signal))
  }
}

/** A fresh connection, or nothing when the owner has exited before there was one. */
async function reconnectOrExit(
  { dataDir, connection, signal }: DrainOptions,
  reconnect: (signal: AbortSignal) => Promise<BackgroundConnection>,
): Promise<BackgroundConnection | undefined> {
  const race = new AbortController()
  const either = AbortSignal.any([signal, race.signal])
  try {
    return await Promise.race([
      reconnect(either),
      waitBackgroundExit(dataDir, connection.descriptor.pid, either).then(() => undefined),
    ])
  } finally {
    race.abort()
  }
}

/** Ends an owner of another version, so that this one's can start. */
export async function drainBackgroundForUpgrade(options: {
  dataDir: string
  expectedVersion: string
  signal?: AbortSignal
  phase?: (name: 'upgrade_connected' | 'upgrade_stop_requested') => void
}): Promise<void> {
  const { dataDir, expectedVersion, signal = AbortSignal.timeout(EXIT_MS), phase } = options
  const { pid, instance } = await readDescriptor(dataDir, signal)
  const connection = await connectBackground({ dataDir, version: expectedVersion, receive() {}, closed() {}, signal })
  try {
    phase?.('upgrade_connected')
    if (connection.descriptor.instance !== instance) throw new Error('background_upgrade_owner_changed')
    try {
      await connection.control({ type: 'stop-service' }, signal)
    } catch (error) {
      if (signal.aborted || !isStopping(error)) throw error
    }
    phase?.('upgrade_stop_requested')
    await waitBackgroundExit(dataDir, pid, signal)
  } finally {
    connection.close()
  }
}

/** Resolves when the owner's process has ended and nothing of it keeps the next one from the folder. */
export async function waitBackgroundExit(dataDir: string, pid: number, signal = AbortSignal.timeout(EXIT_MS)): Promise<void> {
  const folder = await runtimeFolder(dataDir)
  const wake = createStartupWake()
  const unwatch = watchFolder(folder, wake.notify)
  try {
    while (!signal.aborted) {
      const left = await findDescriptor(dataDir)
      // The next owner publishes itself only after the end of this one, whoever has its process id by now.
      if (left && left.pid !== pid) return
      // One that was killed leaves its record behind, and its brain for a moment longer.
      if (!processAlive(pid) && (!left || (await ownerGone(dataDir, left)))) return
      await wake.wait(EXIT_POLL_MS, signal).catch(() => {})
    }
    throw new Error('background_actual_exit_unconfirmed')
  } finally {
    unwatch?.()
  }
}

/** An owner that is already on its way out refuses the request to stop, or just closes. */
const isStopping = (error: unknown): boolean =>
  error instanceof RpcError ? error.code === RpcErrorCodes.closed : error instanceof Error && error.message === 'background_disconnected'

function reasonOf(error: unknown, signal: AbortSignal): string {
  if (signal.aborted) return 'deadline'
  if (error instanceof RpcError) return `rpc_${Math.abs(error.code)}`
  return startupFailureCode(error)
}
