/*
 * Prepares the process for the owner or the interface and hands over to the common start. It
 * settles the data folder and takes the lock first, then lets the role begin its slow process
 * while the build identity and compile cache are worked out. What the role gives back is a second
 * function, called later with the full options. A failure before the lock and one after it are
 * reported in different ways.
 */
import { mkdirSync, realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { inspect } from 'node:util'

import { createShell } from '#platform/shell/shell.ts'

import { createLogger } from '../log/logger.ts'
import { createRedactor } from '../log/redactor.ts'
import manifest from '../../package.json' with { type: 'json' }
import { bundleIdentity } from './bundleIdentity.ts'
import { startCompileCache } from './compileCache.ts'
import { resolveDataDir } from './dataFolder.ts'
import { entryEnvironment } from './entryEnvironment.ts'
import { runningImage } from './runningImage.ts'
import { type RoleOptions, type RoleStart, startMain } from './startMain.ts'

/** Starts the owner or the interface, unless another process already is the one of this data folder. */
export async function startMainRole(role: 'owner' | 'interface'): Promise<void> {
  const entryAtMs = performance.now()
  const outputDir = import.meta.dirname
  // Two levels above the folder of this module. With the module in /x/node_modules/app/a/b this is
  // /x/node_modules/app, whose parent is node_modules, so dev is false. Moving the output to
  // another depth would break both this and the executable path below.
  const applicationDir = join(outputDir, '..', '..')
  // Installed by a package manager, or a checkout.
  const dev = basename(dirname(applicationDir)) !== 'node_modules'
  const originalEnv = entryEnvironment(process.env, process.argv)
  const wanted = resolveDataDir({ platform: process.platform, env: originalEnv, homedir: homedir(), dev })
  const shell = createShell({
    name: dev ? 'Vesk Bot Dev' : 'Vesk Bot',
    version: manifest.version,
    packaged: !dev,
    // What lies in an image is gone when the last of its processes is.
    executable: runningImage(originalEnv, applicationDir) ?? join(applicationDir, 'bin', 'veskbot'),
  })
  const { app } = shell
  let dataDir: string
  try {
    dataDir = createFolder(wanted)
    // The interface gets a subfolder of its own, as it runs beside an owner that uses the data
    // folder itself.
    app.setDataFolder(role === 'owner' ? dataDir : createFolder(join(dataDir, 'gui-instance')))
    if (!app.lock()) return app.quit()
  } catch (error) {
    if (dev) process.stderr.write(`${inspect(error)}\n`)
    // An owner has no window to explain itself in, so it only gives an exit code.
    if (role === 'owner') return app.exit(1)
    const { showStartupFailure } = await import('./startupFailure.ts')
    return showStartupFailure(shell, 'data_folder_unwritable', wanted)
  }

  const lifetime = new AbortController()
  const { signal } = lifetime
  // Registered before any waiting, so that a quit during startup is noticed after app.ready and in
  // the catch below.
  app.onAboutToQuit(() => lifetime.abort())
  try {
    const redactor = createRedactor()
    const logger = createLogger({ dir: join(dataDir, role === 'owner' ? 'host-logs' : 'gui-logs'), redactor, dev })
    // Called before the identity is known, so that the brain or the window gets going during the
    // work that follows. This is why it receives fewer options than startMain.
    const start = await begin[role]({ shell, dataDir, outputDir, originalEnv, logger })
    const identity = await bundleIdentity(import.meta.filename, manifest.version)
    // The identity is part of the version, so two bundles with the same manifest version but
    // different identities count as different builds when an interface looks for its owner.
    const version = `${manifest.version}:${identity}`
    const compileCache = { root: join(dataDir, 'main-compile-cache'), identity }
    const status = startCompileCache(compileCache.root, identity)
    const cacheMs = performance.now() - entryAtMs
    await app.ready
    if (signal.aborted) return
    await startMain({
      role,
      start,
      shell,
      dataDir,
      outputDir,
      version,
      dev,
      originalEnv,
      logger,
      redactor,
      signal,
      compileCache,
      bootstrap: { entryAtMs, cacheMs, appReadyAtMs: performance.now(), status },
    })
  } catch (error) {
    // An error after the quit began is no failed start and is not reported.
    if (signal.aborted) return
    process.stderr.write('{"module":"startup","event":"main_bootstrap_failed"}\n')
    if (dev) process.stderr.write(`${inspect(error)}\n`)
    app.exit(1)
  }
}

type Begin = (options: Pick<RoleOptions, 'shell' | 'dataDir' | 'outputDir' | 'originalEnv' | 'logger'>) => Promise<RoleStart>

/**
 * Each role begins with the process that takes longest to start and needs nothing of what is loaded meanwhile. Its code is
 * loaded only here, so that no role pays for that of another.
 */
const begin: Record<'owner' | 'interface', Begin> = {
  async owner(options) {
    const { prelaunchBrain } = await import('./prelaunchBrain.ts')
    const prelaunchedBrain = prelaunchBrain(options)
    return async (rest) => (await import('./ownerRole.ts')).startOwner({ ...rest, prelaunchedBrain })
  },
  async interface(options) {
    const { openWindow } = await import('../interface/openWindow.ts')
    const opened = openWindow(options)
    return async (rest) => (await import('./interfaceRole.ts')).startInterface({ ...rest, opened })
  },
}

/**
 * The folder has to exist before its real path can be resolved. The mode applies to folders made
 * here; one that already exists keeps its own.
 */
function createFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 })
  return realpathSync(path)
}
