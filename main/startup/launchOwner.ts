import { connect } from 'node:net'

import type { BackgroundDescriptor } from '#contract/wire/descriptor.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { type IndependentBackgroundState, IndependentBackgroundStateSchema } from '#contract/wire/ownerState.ts'
import { errorCode } from '#platform/base/systemError.ts'

import { type BackgroundConnection, connectBackground } from './connection.ts'
import { findDescriptor, ownerGone } from './descriptor.ts'
import { type OwnerCommand, OwnerProcess, ownProgram } from './ownerProcess.ts'
import { processAlive } from './processes.ts'
import { desktopLaunchEnvironment } from './registrationScope.ts'
import { assertBackgroundSocketFits, secureDirectory } from './runtimeFolder.ts'
import { type StartupWake, createStartupWake, watchFolder } from './startupWake.ts'
import { drainBackgroundForUpgrade, waitBackgroundExit } from './stopOwner.ts'

export type LaunchProgress =
  | 'spawned'
  | 'respawned'
  | 'retry'
  | 'retiring_owner_wait_started'
  | 'retiring_owner'
  | 'retiring_owner_exited'
  | 'upgrade_drain_started'
  | 'upgrade_connected'
  | 'upgrade_stop_requested'
  | 'upgrade_drained'
  | 'owner_connected'

export interface LaunchOptions {
  dataDir: string
  dataDirDisplayPath?: string
  version: string
  dev: boolean
  env: NodeJS.ProcessEnv
  /** What to start when no owner runs; else this very program. */
  owner?: OwnerCommand
  signal?: AbortSignal
  /** An owner that is known to be stopping, and is waited for first. */
  retiringPid?: number
  progress?: (event: LaunchProgress) => void
  receive: (message: BackgroundWire) => void | Promise<void>
  closed: () => void
}

const CONNECT_BUDGET_MS = 30_000
const RETIRING_OWNER_EXIT_MS = 100_000
const STATE_MS = 5000
/** An owner on record that doesn't listen by then may be another program with its process id. One too many ends by itself. */
const SILENT_OWNER_MS = 3000
/** A record that its reader refuses says nothing about an owner. */
const UNREADABLE = ['background_descriptor_permissions', 'background_endpoint_invalid']

/** A connection to an owner of this build that is not about to stop. Starts one when none runs, and leaves it running on failure. */
export async function launchBackground(options: LaunchOptions): Promise<BackgroundConnection> {
  await assertBackgroundSocketFits(options.dataDir)
  const wake = createStartupWake()
  const unwatch = await secureDirectory(options.dataDir).then((folder) => watchFolder(folder, wake.notify), () => undefined)
  try {
    return await new Launch(options, wake, unwatch ? 500 : 100).run()
  } finally {
    unwatch?.()
  }
}

class Launch {
  readonly #options: LaunchOptions
  readonly #wake: StartupWake
  readonly #pauseMs: number
  readonly #child: OwnerProcess
  #deadline = performance.now() + CONNECT_BUDGET_MS
  /** When the wait for an owner on record that doesn't listen began. */
  #silentSince: number | undefined
  #previousOwner: number | undefined
  #drained = false

  constructor(options: LaunchOptions, wake: StartupWake, pauseMs: number) {
    const { owner = ownProgram(), dev, env, dataDir, dataDirDisplayPath, signal } = options
    this.#options = options
    this.#wake = wake
    this.#pauseMs = pauseMs
    this.#child = new OwnerProcess({
      command: owner,
      env: desktopLaunchEnvironment({ dev, env }, dataDir, dataDirDisplayPath),
      signal,
      started: (event) => this.#report(event),
      ended: wake.notify,
    })
  }

  async run(): Promise<BackgroundConnection> {
    const { retiringPid, signal } = this.#options
    if (retiringPid !== undefined) await this.#waitRetiring(retiringPid)
    for (;;) {
      this.#checkBudget()
      signal?.throwIfAborted()
      const connection = await this.#attempt()
      if (connection) return connection
    }
  }

  /** An owner of ours that is alive may take longer than the budget. */
  #checkBudget(): void {
    const now = performance.now()
    if (now < this.#deadline) return
    if (this.#child.state !== 'running' || this.#child.keepsEnding || now >= this.#child.patientUntil) throw new Error('background_launch_timeout')
    this.#deadline = Math.min(now + CONNECT_BUDGET_MS, this.#child.patientUntil)
    this.#report('retry')
  }

  /** Nothing when there is to be another attempt, which is then nearer to success. */
  async #attempt(): Promise<BackgroundConnection | undefined> {
    const { dataDir, version, signal, receive, closed } = this.#options
    let accepted = false
    let lost = false
    let connection: BackgroundConnection
    try {
      connection = await connectBackground({
        dataDir,
        version,
        ...(signal && { signal }),
        receive: (message) => (accepted ? receive(message) : undefined),
        closed() {
          lost = true
          if (accepted) closed()
        },
      })
    } catch (error) {
      signal?.throwIfAborted()
      await this.#recover(error)
      return undefined
    }
    const lifecycle = await this.#lifecycleOf(connection)
    if (signal?.aborted) {
      connection.close()
      throw signal.reason
    }
    if (lifecycle === 'stopping' || lifecycle === 'stopped') {
      connection.close()
      await this.#waitRetiring(connection.descriptor.pid)
      return undefined
    }
    if (lost) {
      await this.#retry()
      return undefined
    }
    accepted = true
    this.#report('owner_connected')
    return connection
  }

  async #lifecycleOf(connection: BackgroundConnection): Promise<IndependentBackgroundState['lifecycle'] | undefined> {
    try {
      const state = await connection.control({ type: 'state' }, this.#within(STATE_MS))
      return IndependentBackgroundStateSchema.parse(state).lifecycle
    } catch {
      return undefined
    }
  }

  /** Does what the next attempt needs, or fails when nothing can be done. */
  async #recover(error: unknown): Promise<void> {
    const { dataDir, dev, version } = this.#options
    const reason = error instanceof Error ? error.message : ''
    const code = errorCode(error)
    if (reason === 'background_version_mismatch_stop_old_owner_first') {
      const descriptor = await findDescriptor(dataDir)
      // It has ended since, or even been replaced.
      if (!descriptor || descriptor.version === version) return
      if (!(await listens(descriptor.endpoint))) return this.#replaceSilent(descriptor)
      if (!dev && !this.#drained) return this.#upgrade(descriptor)
      // Ours is about to replace a record that a killed one has left.
      if (this.#child.state === 'running') return this.#retry()
    }
    if (code === 'ENOENT' || code === 'ECONNREFUSED') {
      const descriptor = await findDescriptor(dataDir)
      if (descriptor) return this.#replaceSilent(descriptor)
      // Ours runs on only when no other owner does.
      const previous = this.#child.state === 'running' ? undefined : this.#previousOwner
      if (previous !== undefined && processAlive(previous)) return this.#waitRetiring(previous)
      return this.#startAndRetry()
    }
    // Whoever holds the folder replaces it.
    if (UNREADABLE.includes(reason) && this.#child.state !== 'exited') return this.#startAndRetry()
    const descriptor = await findDescriptor(dataDir).catch(() => undefined)
    const gone = descriptor && (await ownerGone(dataDir, descriptor))
    if (this.#child.state === 'exited') {
      if (descriptor && !gone) {
        this.#previousOwner = descriptor.pid === this.#child.pid ? undefined : descriptor.pid
        return this.#retry()
      }
      if (performance.now() < this.#child.patientUntil) return this.#startAndRetry()
    }
    if (this.#child.state === 'none' && gone) return this.#startAndRetry()
    throw error
  }

  /** An owner on record that doesn't listen is about to, has just stopped, or left its record behind. */
  async #replaceSilent(descriptor: BackgroundDescriptor): Promise<void> {
    if (descriptor.pid !== this.#child.pid) this.#previousOwner = descriptor.pid
    this.#silentSince ??= performance.now()
    const silent = performance.now() - this.#silentSince >= SILENT_OWNER_MS
    return silent || (await ownerGone(this.#options.dataDir, descriptor)) ? this.#startAndRetry() : this.#retry()
  }

  async #upgrade({ version, pid }: BackgroundDescriptor): Promise<void> {
    this.#drained = true
    this.#report('upgrade_drain_started')
    const signal = this.#within(RETIRING_OWNER_EXIT_MS)
    try {
      await drainBackgroundForUpgrade({
        dataDir: this.#options.dataDir,
        expectedVersion: version,
        signal,
        phase: (name) => this.#report(name),
      })
    } catch (error) {
      signal.throwIfAborted()
      const gone = ['ENOENT', 'ECONNREFUSED', 'ECONNRESET'].includes(String(errorCode(error)))
      if (!gone && !(error instanceof Error && error.message === 'background_disconnected')) throw error
      return this.#waitRetiring(pid, signal)
    }
    this.#report('upgrade_drained')
    this.#retire()
  }

  async #waitRetiring(pid: number, signal = this.#within(RETIRING_OWNER_EXIT_MS)): Promise<void> {
    this.#report('retiring_owner_wait_started')
    this.#report('retiring_owner')
    await waitBackgroundExit(this.#options.dataDir, pid, signal)
    this.#retire()
  }

  #retire(): void {
    this.#report('retiring_owner_exited')
    this.#previousOwner = undefined
    this.#child.startAfresh()
    this.#deadline = performance.now() + CONNECT_BUDGET_MS
  }

  async #startAndRetry(): Promise<void> {
    await this.#child.start()
    return this.#retry()
  }

  #retry(): Promise<void> {
    this.#report('retry')
    return this.#wake.wait(this.#pauseMs, this.#options.signal)
  }

  #within(milliseconds: number): AbortSignal {
    const limit = AbortSignal.timeout(milliseconds)
    return this.#options.signal ? AbortSignal.any([limit, this.#options.signal]) : limit
  }

  #report(event: LaunchProgress): void {
    this.#options.progress?.(event)
  }
}

function listens(endpoint: string): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>()
  const socket = connect(endpoint, () => resolve(true)).on('error', () => resolve(false))
  return promise.finally(() => socket.destroy())
}
