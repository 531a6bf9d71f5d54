/*
 * Gives callers one `launch` for two ways to a connection: taking over an attempt that is already
 * running, or starting a fresh one. The early attempt is used at most once, and later calls go
 * straight to `launchBackground`. Both ways report their steps to the same timeline, so the log
 * reads as one launch.
 */
import { untilAborted } from '#platform/base/wait.ts'

import type { BackgroundConnection } from '../startup/connection.ts'
import { type LaunchOptions, type LaunchProgress, launchBackground } from '../startup/launchOwner.ts'
import type { OwnerPrelaunch } from '../startup/prelaunchOwner.ts'
import type { LaunchTimeline } from './launchTimeline.ts'
import type { ConnectionHooks } from './ownerLink.ts'

export interface OwnerLauncherOptions extends Pick<LaunchOptions, 'dataDir' | 'dataDirDisplayPath' | 'version' | 'dev'> {
  originalEnv: NodeJS.ProcessEnv
  prelaunch?: OwnerPrelaunch
}

/** Connects to the owner, and starts one where none runs. The first time, that has begun before this code was loaded. */
export class OwnerLauncher {
  readonly #options: OwnerLauncherOptions
  readonly #timeline: LaunchTimeline
  #prelaunch: OwnerPrelaunch | undefined

  constructor(options: OwnerLauncherOptions, timeline: LaunchTimeline) {
    this.#options = options
    this.#timeline = timeline
    this.#prelaunch = options.prelaunch
  }

  /** An owner that is known to be ending is waited for first. */
  async launch(hooks: ConnectionHooks, signal: AbortSignal, retiringPid?: number): Promise<BackgroundConnection> {
    const { dataDir, dataDirDisplayPath, version, dev, originalEnv } = this.#options
    const prelaunch = this.#prelaunch
    // Cleared before anything is awaited, so a second call, even during the first, cannot take the
    // same attempt again.
    this.#prelaunch = undefined
    try {
      if (prelaunch) {
        // The early attempt hands over the moment of each step as well, since a step may lie
        // before this call.
        const progress = (event: LaunchProgress, at: number): void => this.#timeline.progress(event, at)
        return await untilAborted(prelaunch.take({ ...hooks, progress }), signal)
      }
    } catch (error) {
      // Just this message leads on to a fresh launch. Any other error, or an abort in the
      // meantime, goes to the caller.
      const lost = error instanceof Error && error.message === 'background_prelaunch_disconnected'
      if (!lost || signal.aborted) throw error
    }
    return await launchBackground({
      dataDir,
      ...(dataDirDisplayPath !== undefined && { dataDirDisplayPath }),
      version,
      dev,
      env: originalEnv,
      signal,
      ...(retiringPid !== undefined && { retiringPid }),
      // These steps are reported as they happen, so the timeline takes the current moment itself.
      progress: (event) => this.#timeline.progress(event),
      ...hooks,
    })
  }
}
