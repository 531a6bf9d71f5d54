import { execFile } from 'node:child_process'

import type { GitSetupStatus } from '#contract/changes/gitSetupMethods.ts'
import { ExecError } from '#platform/base/execError.ts'
import { installPackage, packageInstaller } from '#platform/base/systemPackages.ts'
import { runGit } from '#platform/git/runGit.ts'

/** How Git comes to this computer. */
export interface GitInstaller {
  readonly facts: Pick<GitSetupStatus, 'installer' | 'command' | 'manualCommand'>
  /** Ends when the installation does, as far as one can tell; nothing where the person has to do it. */
  readonly install?: () => Promise<'installed' | 'denied' | 'failed'>
}

/** An installation that the system leads by itself may have been closed by the person, and nobody tells. */
const MAX_INSTALL_MS = 30 * 60_000

/** Finds out whether Git is on this computer, and has the system install it. */
export class GitSetup {
  readonly #version: () => Promise<string | undefined>
  readonly #installer: () => Promise<GitInstaller | undefined>
  #installingSince: number | undefined
  #failure: GitSetupStatus['reason']

  /** Both look anew each time. */
  constructor(version = gitVersion, installer = systemInstaller) {
    this.#version = version
    this.#installer = installer
  }

  async status(): Promise<GitSetupStatus> {
    const version = await this.#version()
    if (version !== undefined) {
      this.#installingSince = undefined
      this.#failure = undefined
      return { state: 'available', version }
    }
    const installer = await this.#installer()
    if (!installer) return { state: 'unsupported' }
    if (this.#installingSince !== undefined && Date.now() - this.#installingSince > MAX_INSTALL_MS) this.#end('timeout')
    if (this.#installingSince !== undefined) return { state: 'installing', ...installer.facts }
    return this.#failure ? { state: 'failed', reason: this.#failure, ...installer.facts } : { state: 'missing', ...installer.facts }
  }

  async install(): Promise<GitSetupStatus> {
    const before = await this.status()
    if (before.state !== 'missing' && before.state !== 'failed') return before
    const installer = await this.#installer()
    if (!installer?.install) return { ...before, state: 'failed', reason: 'no_elevation' }
    // Another page may have asked in the meantime.
    if (this.#installingSince === undefined) {
      this.#installingSince = Date.now()
      this.#failure = undefined
      installer.install().then((outcome) => outcome !== 'installed' && this.#end(outcome), () => this.#end('failed'))
    }
    return { state: 'installing', ...installer.facts }
  }

  #end(reason: GitSetupStatus['reason']): void {
    this.#installingSince = undefined
    this.#failure = reason
  }
}

async function gitVersion(): Promise<string | undefined> {
  try {
    const { stdout } = await runGit(['--version'], { cwd: '/', signal: new AbortController().signal })
    return stdout.replace(/^git version /, '').trim().slice(0, 100)
  } catch (error) {
    if (error instanceof ExecError && error.code === 'git_unavailable') return undefined
    throw error
  }
}

async function systemInstaller(): Promise<GitInstaller | undefined> {
  if (process.platform === 'win32') return undefined
  if (process.platform === 'darwin') {
    const command = 'xcode-select --install'
    return { facts: { installer: 'xcode', command, manualCommand: command }, install: askForDeveloperTools }
  }
  const found = await packageInstaller('git')
  if (!found) return { facts: { installer: 'manual' } }
  const command = found.line.join(' ')
  const manualCommand = `sudo ${command}`
  if (!found.canAsk) return { facts: { installer: 'manual', manualCommand } }
  return { facts: { installer: 'package', command, manualCommand }, install: () => installPackage(found) }
}

/** The system goes on by itself once it has asked the person. */
const askForDeveloperTools = (): Promise<'installed' | 'failed'> =>
  new Promise((resolve) => execFile('/usr/bin/xcode-select', ['--install'], (error) => resolve(error ? 'failed' : 'installed')))
