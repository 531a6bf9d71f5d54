import { spawn } from 'node:child_process'

import { sleep } from '#platform/base/wait.ts'
import type { BackgroundDescriptor } from '#contract/wire/descriptor.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { IndependentBackgroundStateSchema } from '#contract/wire/ownerState.ts'

import { type BackgroundConnection, connectBackground } from './connection.ts'
import { ownerGone, readDescriptor } from './descriptor.ts'
import { errorCode, processAlive } from './processes.ts'
import { desktopLaunchEnvironment } from './registrationScope.ts'
import { assertBackgroundSocketFits, secureDirectory } from './runtimeFolder.ts'
import { createStartupWake, watchFolder } from './startupWake.ts'
import { drainBackgroundForUpgrade, waitBackgroundExit } from './stopOwner.ts'

/** Tells an owner that an interface started it, and not a login. */
export const GUI_LAUNCH_FLAG = '--veskbot-from-gui'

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

interface OwnerCommand {
  file: string
  args: readonly string[]
}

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
const CONNECT_CEILING_MS = 180_000
const RETIRING_OWNER_EXIT_MS = 100_000
const STATE_MS = 5000
const FIRST_RESPAWN_MS = 100
const MAX_RESPAWN_MS = 1000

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
  readonly #wake: ReturnType<typeof createStartupWake>
  readonly #pauseMs: number
  #deadline = performance.now() + CONNECT_BUDGET_MS
  #child: { pid: number | undefined; exited: boolean; ceiling: number } | undefined
  #respawnMs = FIRST_RESPAWN_MS
  #previousOwner: number | undefined
  #drained = false

  constructor(options: LaunchOptions, wake: ReturnType<typeof createStartupWake>, pauseMs: number) {
    this.#options = options
    this.#wake = wake
    this.#pauseMs = pauseMs
  }

  async run(): Promise<BackgroundConnection> {
    const { retiringPid, signal } = this.#options
    if (retiringPid !== undefined) await this.#waitRetiring(retiringPid)
    for (;;) {
      this.#checkBudget()
      signal?.throwIfAborted()
      let connection: BackgroundConnection | undefined
      try {
        connection = await this.#connect()
      } catch (error) {
        signal?.throwIfAborted()
        await this.#recover(error)
      }
      if (connection) return connection
    }
  }

  /** An owner of ours that is alive may take longer than the budget. */
  #checkBudget(): void {
    const now = performance.now()
    if (now < this.#deadline) return
    if (!this.#child || this.#child.exited || now >= this.#child.ceiling) throw new Error('background_launch_timeout')
    this.#deadline = Math.min(now + CONNECT_BUDGET_MS, this.#child.ceiling)
    this.#report('retry')
  }

  /** Nothing when that owner was on its way out; by then it has gone. */
  async #connect(): Promise<BackgroundConnection | undefined> {
    const { dataDir, version, signal, receive, closed } = this.#options
    let accepted = false
    let lost = false
    const connection = await connectBackground({
      dataDir,
      version,
      ...(signal && { signal }),
      receive: (message) => (accepted ? receive(message) : undefined),
      closed() {
        lost = true
        if (accepted) closed()
      },
    })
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

  async #lifecycleOf(connection: BackgroundConnection): Promise<string | undefined> {
    try {
      const state = await connection.control({ type: 'state' }, this.#within(STATE_MS))
      return IndependentBackgroundStateSchema.parse(state).lifecycle
    } catch {
      return undefined
    }
  }

  /** Brings the next attempt nearer to success, or fails when nothing can be done. */
  async #recover(error: unknown): Promise<void> {
    const reason = error instanceof Error ? error.message : ''
    const code = errorCode(error)
    if (reason === 'background_version_mismatch_stop_old_owner_first' && !this.#options.dev) {
      const descriptor = await this.#readDescriptor()
      // It has ended by itself since.
      if (!descriptor) return
      if (await this.#isGone(descriptor)) return this.#spawnAndRetry()
      if (!this.#drained) return this.#upgrade(descriptor)
    }
    if (code === 'ENOENT' || code === 'ECONNREFUSED') {
      const descriptor = await this.#readDescriptor()
      if (descriptor) {
        if (descriptor.pid !== this.#child?.pid) this.#previousOwner = descriptor.pid
        return (await this.#isGone(descriptor)) ? this.#spawnAndRetry() : this.#retry()
      }
      if (this.#previousOwner !== undefined && processAlive(this.#previousOwner)) return this.#waitRetiring(this.#previousOwner)
      return this.#spawnAndRetry()
    }
    const descriptor = await this.#readDescriptor().catch(() => undefined)
    const gone = descriptor && (await this.#isGone(descriptor))
    if (this.#child?.exited) {
      if (descriptor && !gone) {
        this.#previousOwner = descriptor.pid === this.#child.pid ? undefined : descriptor.pid
        return this.#retry()
      }
      if (performance.now() < this.#child.ceiling) return this.#spawnAndRetry()
    }
    if (!this.#child && gone) return this.#spawnAndRetry()
    throw error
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
      const gone = errorCode(error) === 'ENOENT' || errorCode(error) === 'ECONNREFUSED'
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
    this.#respawnMs = FIRST_RESPAWN_MS
    this.#deadline = performance.now() + CONNECT_BUDGET_MS
  }

  async #spawnAndRetry(): Promise<void> {
    if (this.#child?.exited) {
      await sleep(this.#respawnMs, this.#options.signal)
      this.#respawnMs = Math.min(this.#respawnMs * 2, MAX_RESPAWN_MS)
    }
    if (!this.#child || this.#child.exited) this.#spawn()
    return this.#retry()
  }

  #retry(): Promise<void> {
    this.#report('retry')
    return this.#wake.wait(this.#pauseMs, this.#options.signal)
  }

  /** In a process group of its own and without our streams, the owner outlives us. */
  #spawn(): void {
    const { owner = ownProgram(), dev, env, dataDir, dataDirDisplayPath, signal } = this.#options
    signal?.throwIfAborted()
    const owned = spawn(owner.file, owner.args, {
      detached: true,
      stdio: 'ignore',
      env: desktopLaunchEnvironment({ dev, env }, dataDir, dataDirDisplayPath),
    })
    const child = { pid: owned.pid, exited: false, ceiling: performance.now() + CONNECT_CEILING_MS }
    const onEnd = (): void => {
      child.exited = true
      this.#wake.notify()
    }
    owned.once('error', onEnd).once('exit', onEnd).unref()
    this.#report(this.#child ? 'respawned' : 'spawned')
    this.#child = child
  }

  async #readDescriptor(): Promise<BackgroundDescriptor | undefined> {
    try {
      return await readDescriptor(this.#options.dataDir)
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return undefined
      throw error
    }
  }

  /** One that vanished meanwhile belongs to an owner that is just ending. */
  async #isGone(descriptor: BackgroundDescriptor): Promise<boolean> {
    try {
      return await ownerGone(this.#options.dataDir, descriptor)
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return false
      throw error
    }
  }

  #within(milliseconds: number): AbortSignal {
    const limit = AbortSignal.timeout(milliseconds)
    return this.#options.signal ? AbortSignal.any([limit, this.#options.signal]) : limit
  }

  #report(event: LaunchProgress): void {
    this.#options.progress?.(event)
  }
}

/** A choice of key ring on our command line holds for the owner too. */
function ownProgram(): OwnerCommand {
  const [entry = '', ...argv] = process.argv.slice(1)
  const keyRing = argv.filter((argument) => argument.startsWith('--password-store='))
  return { file: process.execPath, args: [entry, '--veskbot-background', GUI_LAUNCH_FLAG, ...keyRing] }
}
