/*
 * Starts the brain's process in an order that lets the compile cache serve as much code as
 * possible. The first message names the data folder and version, which is enough to switch the
 * cache on; only then is the larger code imported, while the bootstrap itself may still be on its
 * way. Messages that arrive after the bootstrap are kept and handed over at the start. A failure
 * on this path, or too long a wait, ends the process with code 1.
 */
import { join } from 'node:path'

import { openParentPort, type ParentPort } from '#platform/shell/child/parentPort.ts'

import { bundleIdentity } from '../../startup/bundleIdentity.ts'
import { startCompileCache } from '../../startup/compileCache.ts'
import { guardConsoleStreams } from '../../startup/consoleGuard.ts'
import type { RuntimeModule } from './runtime.types.ts'
import { importRuntime } from './runtimeImport.ts'
import type { StartupTiming } from './startupTiming.ts'

const BOOTSTRAP_TIMEOUT_MS = 180_000
const MAX_WAITING_MESSAGES = 64

type Received = Parameters<Parameters<ParentPort['onMessage']>[0]>[0]

/** Waits for the owner's bootstrap and loads the brain's code meanwhile, compiled as an earlier start has left it. */
export async function runBrain(loadRuntime: () => Promise<RuntimeModule>): Promise<void> {
  guardConsoleStreams()
  // performance.now() counts from the start of the process, so this value is also the time spent
  // before this function.
  const enteredAt = performance.now()
  const parent = openParentPort()
  if (!parent) throw new Error('The brain runs only as a child of the background owner')
  // Covers the whole wait up to the bootstrap, including a parent that only prepares the process
  // and then falls silent.
  const timer = setTimeout(() => void parent.exit(1), BOOTSTRAP_TIMEOUT_MS)
  try {
    const messages = receiveBootstrap(parent)
    const first = await messages.first
    const firstAt = performance.now()
    // Has to come before the imports below, since code loaded earlier gains nothing from the
    // cache.
    const cache = await enableCache(first.message)
    const cachedAt = performance.now()

    const runtime = importRuntime(loadRuntime)
    // Imported here and not at the top of the file, where it would load before the cache is on.
    const { startBrainProcess } = await import('./process.ts')
    const importedAt = performance.now()

    const bootstrap = await messages.bootstrap
    const bootstrapAtMs = performance.now()
    clearTimeout(timer)
    // release() runs in the same synchronous step as this call, so no message can arrive between
    // the end of the one and the start of the other.
    startBrainProcess({
      parent,
      bootstrap,
      waiting: messages.release(),
      runtime,
      timing: {
        cache,
        stages: {
          processStartupMs: enteredAt,
          bootstrapWaitMs: firstAt - enteredAt,
          bootstrapLoadMs: cachedAt - firstAt,
          entryImportMs: importedAt - cachedAt,
          importedAtMs: importedAt,
        },
        bootstrapAtMs,
      },
    })
  } catch {
    await parent.exit(1)
  }
}

interface BootstrapMessages {
  readonly first: Promise<Received>
  readonly bootstrap: Promise<Received>
  /** Ends the listening and gives what came after the bootstrap. */
  release(): unknown[]
}

/** The bootstrap is the first message, or the second after one that only prepares the process for it. */
function receiveBootstrap(parent: ParentPort): BootstrapMessages {
  const first = Promise.withResolvers<Received>()
  const bootstrap = Promise.withResolvers<Received>()
  const waiting: unknown[] = []
  let prepared: Installation | undefined
  // Moves only forward: from 'first' to 'others' directly, or by way of 'bootstrap' when a prepare
  // message comes first.
  let expected: 'first' | 'bootstrap' | 'others' = 'first'
  const unsubscribe = parent.onMessage((received) => {
    const installation = readInstallation(received.message)
    if (expected === 'others') {
      if (waiting.push(received.message) > MAX_WAITING_MESSAGES) void parent.exit(1)
      return
    }
    if (expected === 'first') {
      // Without a prepare message this same message goes on below and settles bootstrap too, so
      // both promises give one value.
      first.resolve(received)
      if (textOf(received.message, 'type') === 'prepare') {
        prepared = installation
        expected = 'bootstrap'
        // A prepare message without a data folder or version leaves nothing to compare the
        // bootstrap with.
        if (!prepared) void parent.exit(1)
        return
      }
    }
    expected = 'others'
    // Compared only after a prepare message: prepared for version 2, the process refuses a
    // bootstrap of version 1, as its cache was chosen for the other.
    const stranger = prepared && (installation?.dataDir !== prepared.dataDir || installation.version !== prepared.version)
    if (stranger) void parent.exit(1)
    else bootstrap.resolve(received)
  })
  return {
    first: first.promise,
    bootstrap: bootstrap.promise,
    release() {
      unsubscribe()
      return waiting
    },
  }
}

/** What both first messages name. Read by hand, because the schemas' code would load before any compiled code is found. */
interface Installation {
  readonly dataDir: string
  readonly version: string
}

/**
 * An empty field counts as missing, so the result has both values or is undefined.
 */
function readInstallation(message: unknown): Installation | undefined {
  const dataDir = textOf(message, 'dataDir')
  const version = textOf(message, 'version')
  return dataDir && version ? { dataDir, version } : undefined
}

function textOf(message: unknown, field: string): string | undefined {
  const value: unknown = typeof message === 'object' && message ? Reflect.get(message, field) : undefined
  return typeof value === 'string' ? value : undefined
}

/**
 * Never throws for a cache that can't be used: the brain then starts without it, and the status
 * goes into the timing.
 */
async function enableCache(message: unknown): Promise<StartupTiming['cache']> {
  const start = performance.now()
  const installation = readInstallation(message)
  const entry = process.argv[1]
  if (!installation || !entry) return { status: 2, durationMs: 0 }
  try {
    const location = { root: join(installation.dataDir, 'compile-cache'), key: await bundleIdentity(entry, installation.version) }
    const status = startCompileCache(location.root, location.key)
    return { status, durationMs: performance.now() - start, location }
  } catch {
    return { status: 2, durationMs: performance.now() - start }
  }
}
