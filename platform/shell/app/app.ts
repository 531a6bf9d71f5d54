import { spawn } from 'node:child_process'
import { join } from 'node:path'

import { Emitter } from '../../base/event.ts'
import { type FileLock, lockFile } from '../../base/fileLock.ts'
import type { Cancellable, ShellApp } from '../api.ts'
import { cpuSeconds } from './cpuSeconds.ts'
import { preferredLanguages } from './languages.ts'
import { receiveLaunches, sendLaunch } from './secondLaunch.ts'

export interface AppOptions {
  name: string
  version: string
  packaged: boolean
  executable: string
}

/** What the application has open and must be closed before it ends. */
export interface OpenWindows {
  /** Asks each window; false when one of them stays. */
  close(): boolean
  /** Ends what stands behind the windows. */
  dispose(): Promise<unknown>
}

const quitSignals = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

/** Longer than any timer may be, to keep a process alive that only waits for others. */
const FOREVER_MS = 2 ** 31 - 1

export class App implements ShellApp {
  readonly name: string
  readonly version: string
  readonly packaged: boolean
  readonly executable: string
  readonly argv = process.argv.slice(2)
  readonly ready = Promise.resolve()
  readonly #secondLaunch = new Emitter<readonly string[]>()
  readonly #quitRequest = new Emitter<Cancellable>()
  readonly #aboutToQuit = new Emitter<void>()
  readonly #allWindowsClosed = new Emitter<void>()
  readonly onSecondLaunch = this.#secondLaunch.event
  readonly onActivate = new Emitter<void>().event
  readonly onOpenUrl = new Emitter<string>().event
  readonly onQuitRequest = this.#quitRequest.event
  readonly onAboutToQuit = this.#aboutToQuit.event
  readonly onAllWindowsClosed = this.#allWindowsClosed.event
  readonly #windows: OpenWindows
  #dataFolder: string | undefined
  #lock: FileLock | undefined
  #quitting = false
  /** Settles when the holder of the folder has this launch's command line. */
  #delivered: Promise<void> | undefined
  #languages: readonly string[] | undefined

  constructor(options: AppOptions, windows: OpenWindows) {
    this.name = options.name
    this.version = options.version
    this.packaged = options.packaged
    this.executable = options.executable
    this.#windows = windows
  }

  /** Found when somebody asks: it takes as long as Node.js takes to start. */
  get preferredLanguages(): readonly string[] {
    this.#languages ??= preferredLanguages()
    return this.#languages
  }

  get locale(): string {
    return this.preferredLanguages[0] ?? 'en'
  }

  get dataFolder(): string {
    if (!this.#dataFolder) throw new Error('The data folder is not set')
    return this.#dataFolder
  }

  setDataFolder(folder: string): void {
    this.#dataFolder = folder
  }

  get hasLock(): boolean {
    return this.#lock !== undefined
  }

  lock(): boolean {
    if (this.#lock) return true
    const folder = this.dataFolder
    this.#lock = lockFile(join(folder, 'instance.lock'))
    if (!this.#lock) {
      this.#delivered = sendLaunch(folder, this.argv)
      return false
    }
    const stopReceiving = receiveLaunches(folder, (argv) => this.#secondLaunch.fire(argv))
    process.once('exit', stopReceiving)
    for (const signal of quitSignals) process.on(signal, () => this.quit())
    setInterval(() => {}, FOREVER_MS)
    return true
  }

  quit(): void {
    if (this.#quitting) return
    this.#quitting = true
    let cancelled = false
    this.#quitRequest.fire({ cancel: () => (cancelled = true) })
    if (cancelled || !this.#windows.close()) {
      this.#quitting = false
      return
    }
    this.#aboutToQuit.fire()
    void Promise.allSettled([this.#windows.dispose(), this.#delivered]).then(() => process.exit(0))
  }

  exit(code: number): void {
    if (this.#delivered) void this.#delivered.then(() => process.exit(code))
    else process.exit(code)
  }

  relaunch(argv: readonly string[] = this.argv): void {
    process.once('exit', () => {
      // Freed here, the successor finds the folder free however soon it asks.
      this.#lock?.release()
      spawn(this.executable, argv, { detached: true, stdio: 'ignore' }).unref()
    })
  }

  /** Called when the last window has closed. */
  windowsClosed(): void {
    if (this.#quitting) return
    if (this.#allWindowsClosed.hasListeners) this.#allWindowsClosed.fire()
    else this.quit()
  }

  cpuSeconds(pid: number): Promise<number | undefined> {
    return cpuSeconds(pid)
  }
}
