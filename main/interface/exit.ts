import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

import * as z from 'zod'

import type { Shell, ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import { BackgroundStopError, drainBackgroundOwner } from '../startup/stopOwner.ts'
import type { ClientState } from './clientState.ts'
import type { OwnerLink } from './ownerLink.ts'

export interface ExitOptions {
  shell: Shell
  window: ShellWindow
  link: OwnerLink
  state: ClientState
  dataDir: string
  /** The folder of the installed application. */
  appDir: string
  version: string
  logger: Logger
  /** Repairs a lost connection, so that the owner can be told. */
  repair: (signal: AbortSignal) => Promise<void>
  /** Closes whatever else the client has open. */
  release: () => void
  /** An update takes its place as soon as this process has ended. */
  updatePending: () => boolean
}

export interface ClientExit {
  /** The owner has been told, or could not be in time, and everything is released: the process may end. */
  readonly finished: boolean
  /** Leaves the owner as the person wants it, then quits. Further requests change nothing. */
  request(): void
  /** Stops the owner and releases everything, but leaves the end to the updater. False when it can't be had now. */
  shutdownForUpdate(): Promise<boolean>
}

const EXIT_MS = 10_000
const UPDATE_MS = 20_000

export function createClientExit(options: ExitOptions): ClientExit {
  const { shell, window, link, state, logger } = options
  let draining = false
  let finished = false

  async function drain(budgetMs: number, failure: string): Promise<void> {
    const startedAt = performance.now()
    const sinceStart = (): number => Math.round(performance.now() - startedAt)
    const deadline = AbortSignal.timeout(budgetMs)
    try {
      await link.stopRepair()
      const outcome = await drainBackgroundOwner({
        dataDir: options.dataDir,
        connection: link.connection,
        attached: state.attached,
        explicitStop: state.explicitStop,
        signal: deadline,
        phase: (phase) => logger.info({ module: 'startup', event: 'gui_owner_stop_phase', phase, ms: sinceStart() }),
        ...(state.initialized && link.disconnected && {
          reconnect: async (signal: AbortSignal) => {
            await options.repair(signal)
            return link.connection
          },
        }),
      })
      if (outcome === 'detached') return
      const event = outcome === 'stopped' ? 'owner_stop_confirmed' : 'gui_exited_before_attach'
      logger.info({ module: 'background', event, explicit: state.explicitStop, ms: sinceStart() })
    } catch (error) {
      logger.warn(`${failure} (${error instanceof BackgroundStopError ? error.message : 'unexpected'})`)
    }
  }

  async function release(budgetMs: number, failure: string): Promise<void> {
    draining = true
    state.quitting = true
    state.status = 'stopped'
    window.hide()
    window.destroy()
    await drain(budgetMs, failure)
    await link.stopRepair()
    link.close()
    options.release()
    finished = true
  }

  async function exit(): Promise<void> {
    state.explicitStop ||= options.updatePending()
    await release(
      EXIT_MS,
      state.explicitStop
        ? 'Explicit background stop unconfirmed; GUI exits with owner ownership retained'
        : 'GUI exit proceeds; background shutdown unconfirmed, owner ownership retained',
    )
    if (state.relaunchAfterExit) await relaunch()
    shell.app.quit()
  }

  async function relaunch(): Promise<void> {
    if ((await bundleVersion(options.appDir)) === options.version.split(':')[0]) shell.app.relaunch()
    else logger.info({ module: 'background', event: 'relaunch_skipped_bundle_replaced' })
  }

  return {
    get finished() {
      return finished
    },
    request() {
      if (!draining) void exit()
    },
    async shutdownForUpdate() {
      if (!state.initialized || state.quitting) return false
      state.explicitStop = true
      await release(UPDATE_MS, 'Background stop before update unconfirmed; the new version stops the old service')
      return true
    },
  }
}

/** The version that lies on the disk now, which an update may have replaced under this process. */
async function bundleVersion(appDir: string): Promise<string | undefined> {
  try {
    return z.object({ version: z.string() }).parse(JSON.parse(await readFile(join(appDir, 'package.json'), 'utf8'))).version
  } catch {
    return undefined
  }
}
