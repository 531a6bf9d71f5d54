import type { BrainBootstrap } from '#contract/brain/bootstrap.ts'
import type { ShellChild } from '#platform/shell/api.ts'

import type { BrainHostOptions } from './brainHost.types.ts'
import type { LaunchPorts } from './launchPorts.ts'
import type { TerminalPath } from './login/terminalPath.ts'
import type { StartupWatchdog } from './supervision/startupWatchdog.ts'

/** One run of the brain's process. */
export interface Launch {
  /** Its number among all launches: later ones make its claims void. */
  readonly epoch: number
  readonly child: ShellChild
  readonly ports: LaunchPorts
  readonly watchdog: StartupWatchdog
  /** Aborted as soon as this brain can claim nothing any more, though its process may still run. */
  readonly use: AbortController
  readonly startedAt: string
  /** On the monotonic clock, as is the next one. */
  readonly forkedAt: number
  bootstrappedAt?: number
}

/**
 * The brain gets its ports, and with them its way to the data, only when the owner has noted whose child it is. False when
 * that failed, or when nobody wants this launch any more.
 */
export async function bootstrapBrain(
  launch: Launch,
  options: BrainHostOptions,
  terminalPath: TerminalPath,
  isWanted: () => boolean,
): Promise<boolean> {
  const { beforeBootstrap, bootstrapSignal, logger } = options
  const { child, watchdog, ports } = launch
  if (beforeBootstrap) {
    // A child without an id has failed to start and is about to say so.
    if (child.pid === undefined) return false
    watchdog.setBusy(true)
    try {
      await beforeBootstrap(child.pid)
    } catch {
      if (!bootstrapSignal.aborted) logger.error('Brain owner descriptor publication failed')
      child.kill()
      return false
    }
    if (!isWanted()) return false
    watchdog.setBusy(false)
    watchdog.progress('owner_bootstrap')
  }
  launch.bootstrappedAt = performance.now()
  child.post(bootstrapMessage(options, terminalPath.folders), ports.forBrain)
  return true
}

function bootstrapMessage(options: BrainHostOptions, terminalPath: readonly string[]): BrainBootstrap {
  const { dataDir, dataDirDisplayPath, resourcesDir, version, dev } = options
  const { platform } = process
  if (platform !== 'darwin' && platform !== 'win32' && platform !== 'linux') throw new Error('unsupported_platform')
  return {
    dataDir,
    ...(dataDirDisplayPath && { dataDirDisplayPath }),
    resourcesDir,
    version,
    platform,
    dev,
    independent: true,
    ...(terminalPath.length > 0 && { terminalPath: [...terminalPath] }),
  }
}
