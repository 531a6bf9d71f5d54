/*
 * Keeps the login registration as one `.desktop` file and takes its state from that file at each
 * query. Registering writes the file and reads it back by `query`; disabling and unregistering
 * both delete it, as no running process hangs on it.
 */
import { lstat, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'

import type { LoginManagement } from '#contract/wire/ownerState.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'
import { errorCode } from '#platform/base/systemError.ts'

import { autostartFile, autostartFolder, isAutostartEnabled } from '../../host/login/autostartFile.ts'
import { type LoginManager, loginLabel, unknownLoginManagement } from './loginManager.ts'

export interface AutostartOptions {
  dataDir: string
  /** The launcher. */
  executable: string
  env: NodeJS.ProcessEnv
}

/** Starts the owner by an entry in the folder of what a Linux desktop starts at login; each data folder has its own. */
export class AutostartManager implements LoginManager {
  readonly #path: string
  readonly #executable: string

  constructor({ dataDir, executable, env }: AutostartOptions) {
    this.#path = join(autostartFolder(env), `${loginLabel(dataDir)}.desktop`)
    this.#executable = executable
  }

  async query(): Promise<LoginManagement> {
    const known = { ...unknownLoginManagement('linux', 'available'), available: true }
    try {
      // `lstat` looks at the entry itself, so a symbolic link fails here even when it leads to a
      // file. This error has no `ENOENT` code and ends as unknown below.
      if (!(await lstat(this.#path)).isFile()) throw new Error('Not a file')
      return { ...known, registered: true, enabled: isAutostartEnabled(await readFile(this.#path, 'utf8')) }
    } catch (error) {
      // A missing file is a definite no; after other errors `registered` and `enabled` stay null.
      return errorCode(error) === 'ENOENT' ? { ...known, registered: false, enabled: false } : unknownLoginManagement('linux')
    }
  }

  async register(signal: AbortSignal): Promise<void> {
    signal.throwIfAborted()
    await writePrivateFile(this.#path, autostartFile(this.#executable, ['--veskbot-background']))
    if (!(await this.query()).enabled) throw new Error('background_registration_unconfirmed')
  }

  async disableLogin(signal: AbortSignal): Promise<void> {
    signal.throwIfAborted()
    // With `force` a missing entry is no error, so disabling twice works.
    await rm(this.#path, { force: true })
  }

  unregister(signal: AbortSignal): Promise<void> {
    return this.disableLogin(signal)
  }
}
