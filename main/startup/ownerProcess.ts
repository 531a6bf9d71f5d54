import { spawn } from 'node:child_process'

import { sleep } from '#platform/base/wait.ts'

/** Tells an owner that an interface started it, and not a login. */
export const GUI_LAUNCH_FLAG = '--veskbot-from-gui'
const LAUNCHER_FLAG = '--veskbot-gui-pid='

export interface OwnerCommand {
  file: string
  args: readonly string[]
}

export interface OwnerProcessOptions {
  command: OwnerCommand
  env: NodeJS.ProcessEnv
  signal: AbortSignal | undefined
  started: (event: 'spawned' | 'respawned') => void
  ended: () => void
}

const PATIENCE_MS = 180_000
const FIRST_PAUSE_MS = 100
const MAX_PAUSE_MS = 1000
const MAX_STARTS = 4

/** The owner that a launch has started, and starts anew when that one has ended. */
export class OwnerProcess {
  readonly #options: OwnerProcessOptions
  #current: { pid: number | undefined; exited: boolean } | undefined
  #pauseMs = FIRST_PAUSE_MS
  #starts = 0
  #firstStartAt = 0

  constructor(options: OwnerProcessOptions) {
    this.#options = options
  }

  get pid(): number | undefined {
    return this.#current?.pid
  }

  get state(): 'none' | 'running' | 'exited' {
    if (!this.#current) return 'none'
    return this.#current.exited ? 'exited' : 'running'
  }

  /** Until then it is given time, counted from its first start. */
  get patientUntil(): number {
    return this.#firstStartAt + PATIENCE_MS
  }

  /** It is no longer a matter of patience. */
  get keepsEnding(): boolean {
    return this.#starts > MAX_STARTS
  }

  /** Does nothing while there is one; one that keeps ending is started less and less often. */
  async start(): Promise<void> {
    const { signal } = this.#options
    if (this.state === 'running') return
    if (this.state === 'exited') {
      await sleep(this.#pauseMs, signal)
      this.#pauseMs = Math.min(this.#pauseMs * 2, MAX_PAUSE_MS)
    }
    signal?.throwIfAborted()
    this.#spawn()
  }

  /** What kept it from running has gone. */
  startAfresh(): void {
    this.#pauseMs = FIRST_PAUSE_MS
    this.#starts = 0
  }

  /** In a process group of its own and without our streams, the owner outlives us. */
  #spawn(): void {
    const { command, env, started, ended } = this.#options
    const child = spawn(command.file, command.args, { detached: true, stdio: 'ignore', env })
    const current = { pid: child.pid, exited: false }
    if (this.#starts++ === 0) this.#firstStartAt = performance.now()
    const onEnd = (): void => {
      current.exited = true
      ended()
    }
    child.once('error', onEnd).once('exit', onEnd).unref()
    started(this.#current ? 'respawned' : 'spawned')
    this.#current = current
  }
}

/** A choice of key ring on our command line holds for the owner too. */
export function ownProgram(): OwnerCommand {
  const [entry = '', ...argv] = process.argv.slice(1)
  const keyRing = argv.filter((argument) => argument.startsWith('--password-store='))
  return { file: process.execPath, args: [entry, '--veskbot-background', GUI_LAUNCH_FLAG, `${LAUNCHER_FLAG}${process.pid}`, ...keyRing] }
}

/** The interface that started this owner. */
export function launcherPid(argv: readonly string[]): number | undefined {
  const pid = Number(argv.find((argument) => argument.startsWith(LAUNCHER_FLAG))?.slice(LAUNCHER_FLAG.length))
  return Number.isInteger(pid) && pid > 0 ? pid : undefined
}
