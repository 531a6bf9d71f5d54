/*
 * Keeps the login registration as a property list in the user's `LaunchAgents` folder together
 * with the state that `launchctl` holds for it. The two can differ: an agent may be loaded while
 * its file is gone or its label disabled, so `query` puts its answer together from both.
 * `register` and `unregister` ask `query` first and run only the commands that are still needed.
 */
import { execFile } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'

import type { LoginManagement } from '#contract/wire/ownerState.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import { agentFile } from '../../host/login/launchAgentFile.ts'
import { type LoginManager, loginLabel, unknownLoginManagement } from './loginManager.ts'

export interface LaunchAgentOptions {
  dataDir: string
  /** The launcher. */
  executable: string
  home: string
  userId: number
  launchctl?: Launchctl
}

export type Launchctl = (args: readonly string[], signal?: AbortSignal) => Promise<{ code: number; output: string }>

const COMMAND_MS = 10_000
const NOT_LOADED = 113

/** Starts the owner by a launch agent of macOS; each data folder has its own. */
export class LaunchAgentManager implements LoginManager {
  readonly #label: string
  readonly #domain: string
  readonly #service: string
  readonly #path: string
  readonly #executable: string
  readonly #launchctl: Launchctl

  constructor({ dataDir, executable, home, userId, launchctl = runLaunchctl }: LaunchAgentOptions) {
    this.#label = loginLabel(dataDir)
    this.#domain = `gui/${userId}`
    // For user 501 the domain is `gui/501` and the service `gui/501/<label>`; `bootstrap` takes
    // the domain and the file, the other changes take the service.
    this.#service = `${this.#domain}/${this.#label}`
    this.#path = join(home, 'Library', 'LaunchAgents', `${this.#label}.plist`)
    this.#executable = executable
    this.#launchctl = launchctl
  }

  async query(): Promise<LoginManagement> {
    const unknown = unknownLoginManagement('darwin')
    try {
      const { code } = await this.#launchctl(['print', this.#service])
      // "Not loaded" is a valid answer; other codes leave open whether the agent is there.
      if (code !== 0 && code !== NOT_LOADED) return unknown
      const disabled = await this.#launchctl(['print-disabled', this.#domain])
      const registered = code === 0
      // If the list of disabled agents can't be had, a loaded agent is still reported as
      // registered, but `available` stays false and `enabled` null.
      if (disabled.code !== 0) return registered ? { ...unknown, registered } : unknownLoginManagement('darwin', 'manager_unavailable')
      // Enabled takes all three: loaded, not listed as disabled, and a file for the next login to
      // find.
      const enabled = registered && !this.#isListed(disabled.output) && (await this.#read()) !== undefined
      return { ...unknown, available: true, registered, enabled, reason: 'available' }
    } catch {
      return unknown
    }
  }

  async register(signal: AbortSignal): Promise<void> {
    const before = await this.query()
    if (!before.available) throw new Error('background_manager_unavailable')
    // Kept so that a failed registration can put back the earlier file, or remove the new one if
    // there was none.
    const previous = await this.#read()
    await writePrivateFile(this.#path, agentFile(this.#label, [this.#executable, '--veskbot-background']))
    try {
      // Comes before `bootstrap`, as launchd does not load a service that is disabled.
      await this.#change(signal, 'enable', this.#service)
      // An agent that is loaded can't be bootstrapped a second time, so this is skipped after a
      // mere `disableLogin`.
      if (!before.registered) await this.#change(signal, 'bootstrap', this.#domain, this.#path)
      if (!(await this.query()).registered) throw new Error('background_registration_unconfirmed')
    } catch (error) {
      await (previous === undefined ? rm(this.#path, { force: true }) : writePrivateFile(this.#path, previous))
      throw error
    }
  }

  async disableLogin(signal: AbortSignal): Promise<void> {
    // The file goes only once the system has taken the command; if that fails, the file stays.
    await this.#change(signal, 'disable', this.#service)
    await rm(this.#path, { force: true })
  }

  async unregister(signal: AbortSignal): Promise<void> {
    await this.disableLogin(signal)
    // Last, as the agent's own process may be the one that asks.
    if ((await this.query()).registered) await this.#change(signal, 'bootout', this.#service)
  }

  #read(): Promise<string | undefined> {
    return unlessMissing(readFile(this.#path, 'utf8'))
  }

  async #change(signal: AbortSignal, ...args: string[]): Promise<void> {
    if ((await this.#launchctl(args, signal)).code !== 0) throw new Error('background_manager_failed')
  }

  /** Newer systems write "disabled" where older ones wrote "true". */
  #isListed(disabled: string): boolean {
    // The dots in the label are escaped to match only dots, and the quotes keep it from matching
    // inside a longer label.
    return new RegExp(`"${this.#label.replaceAll('.', '\\.')}"\\s*=>\\s*(?:true|disabled)`).test(disabled)
  }
}

/** The exit code is part of the answer; only a command that gives none has failed. */
const runLaunchctl: Launchctl = (args, signal) =>
  new Promise((resolve, reject) => {
    // The command gets this `PATH` alone and nothing else of the owner's environment.
    const env = { PATH: '/usr/bin:/bin:/usr/sbin:/sbin' }
    execFile('/bin/launchctl', args, { env, signal, timeout: COMMAND_MS, maxBuffer: 64 * 1024 }, (error, output) => {
      // An exit code is a number. A command that could not start, was aborted or ran out of time
      // has none and rejects.
      if (!error) resolve({ code: 0, output })
      else if (typeof error.code === 'number') resolve({ code: error.code, output })
      else reject(new Error('background_manager_unavailable', { cause: error }))
    })
  })
