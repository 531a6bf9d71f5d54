import { inspect } from 'node:util'

import type { Shell } from '#platform/shell/api.ts'

import { logCrashes } from '../log/crashes.ts'
import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'
import { type CompileCacheStatus, scheduleCacheFlush } from './compileCache.ts'
import { monitorMainEventLoop } from './eventLoopMonitor.ts'
import { startupFailureCode } from './startupFailureCode.ts'
import { type StartupTiming, createMainStartupTiming } from './startupTiming.ts'

interface MainOptions {
  shell: Shell
  dataDir: string
  /** The folder of the processes' code. */
  outputDir: string
  /** The application's version and its build, joined by a colon. */
  version: string
  dev: boolean
  /** The environment this process started with. */
  originalEnv: NodeJS.ProcessEnv
  logger: Logger
  redactor: Redactor
  /** Aborts when the application is about to quit. */
  signal: AbortSignal
}

/** What a role starts with. */
export interface RoleOptions extends MainOptions {
  timing: StartupTiming
}

/** Gives when the person last did something. */
export type RoleStart = (options: RoleOptions) => Promise<() => number>

export interface StartMainOptions extends MainOptions {
  role: 'owner' | 'interface'
  start: RoleStart
  compileCache: { root: string; identity: string }
  /** Milliseconds since the process started, and for the log only. */
  bootstrap: {
    entryAtMs: number
    cacheMs: number
    appReadyAtMs: number
    status: CompileCacheStatus
  }
}

/** Runs one of the two main roles. A failed start is told to the log, and by the interface to the person, and ends the process. */
export async function startMain({ role, start, compileCache, bootstrap, ...options }: StartMainOptions): Promise<void> {
  const { shell, dataDir, dev, logger, signal } = options
  logCrashes(logger)
  const times = Object.entries(bootstrap).map(([name, value]) => [name, Math.round(value)])
  logger[bootstrap.status === 2 ? 'warn' : 'info']({
    module: 'startup',
    event: 'main_bootstrap',
    role: role === 'owner' ? 'owner' : 'gui',
    ...Object.fromEntries(times),
  })
  const timing = createMainStartupTiming()
  timing.mark('app_ready', bootstrap.appReadyAtMs)
  shell.app.onAboutToQuit(monitorMainEventLoop(logger))
  try {
    const quietSince = await start({ ...options, timing })
    if (!signal.aborted) shell.app.onAboutToQuit(scheduleCacheFlush(compileCache, quietSince, logger))
  } catch (error) {
    if (signal.aborted) return
    const code = startupFailureCode(error)
    logger.error(`Desktop role startup failed (${code}); no replacement writer authorized`)
    if (dev) process.stderr.write(`${inspect(error)}\n`)
    if (role === 'owner') return shell.app.exit(1)
    const { showStartupFailure } = await import('./startupFailure.ts')
    await showStartupFailure(shell, code, dataDir)
  }
}
