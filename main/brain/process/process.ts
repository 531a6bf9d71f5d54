/*
 * Wires the brain's parts to the owner's bootstrap and ports, starts the runtime and later shuts
 * everything down in a fixed order. The constructor only connects the parts; `run` listens to the
 * owner, begins the start and then hands on the messages that came earlier. The abort controller
 * ties the rest together: its signal ends the waits of the start, silences `#ready` and `#failed`,
 * and lets `#stop` run once. Both a failed start and a stop end in `parent.exit`, with code 0 only
 * when no shutdown step failed.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { join } from 'node:path'

import { BrainBootstrapSchema, type BrainBootstrap } from '#contract/brain/bootstrap.ts'
import { HostMethods } from '#contract/host/methods.ts'
import type { RoutineControl } from '#contract/routines/power.ts'
import { framePort } from '#contract/rpc/framePort.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import { TerminalStartupReasonSchema } from '#contract/wire/status.ts'
import type { FileLock } from '#platform/base/fileLock.ts'
import type { ShellPort } from '#platform/shell/api.ts'
import type { ParentPort } from '#platform/shell/child/parentPort.ts'

import { logCrashes } from '../../log/crashes.ts'
import { createLogger, type Logger } from '../../log/logger.ts'
import { withNamedRedaction } from '../../log/namedRedaction.ts'
import { createRedactor } from '../../log/redactor.ts'
import { lockBrain } from '../../startup/brainLock.ts'
import { bundleIdentity } from '../../startup/bundleIdentity.ts'
import { businessPorts } from './businessPorts.ts'
import { scheduleCacheFlush } from './cacheFlush.ts'
import { createControlSource, type ControlSource } from './controlSource.ts'
import { followTerminal, sanitizeBrainEnv } from './environment.ts'
import { createBrainHost } from './hostClient.ts'
import type { HostPeer } from './hostLink.ts'
import { joinParts } from './joinParts.ts'
import { createParentDispatcher } from './parentMessages.ts'
import type { RuntimeImport } from './runtimeImport.ts'
import type { BrainRuntime, RequestSource } from './runtime.types.ts'
import { desktopSettingsPort, type SettingsObserver } from './settingsObserver.ts'
import { shutdownReason } from './shutdownReason.ts'
import { roundedTimes, type StartupTiming } from './startupTiming.ts'
import { utilityPort } from './utilityPort.ts'
import { waitForHost } from './waitForHost.ts'

export interface BrainStart {
  readonly parent: ParentPort
  readonly bootstrap: { readonly message: unknown; readonly ports: readonly ShellPort[] }
  /** What the owner has said since. */
  readonly waiting: readonly unknown[]
  readonly runtime: RuntimeImport
  readonly timing: StartupTiming
}

/** Runs the runtime between the owner's ports until the owner says stop, and then ends this process. */
export function startBrainProcess(start: BrainStart): void {
  const bootstrap = BrainBootstrapSchema.safeParse(start.bootstrap.message)
  // Ports are told apart by position alone, so the owner must send them in this order. Four or six
  // ports end the process with code 1, just as an invalid bootstrap does.
  const [business, host, mainBusiness, linkBridge, acp, ...others] = start.bootstrap.ports
  if (bootstrap.success && business && host && mainBusiness && linkBridge && acp && others.length === 0) {
    new BrainProcess(start, bootstrap.data, { business, host, mainBusiness, linkBridge, acp }).run()
  } else void start.parent.exit(1)
}

type BrainPorts = Readonly<Record<'business' | 'host' | 'mainBusiness' | 'linkBridge' | 'acp', ShellPort>>

class BrainProcess {
  readonly #start: BrainStart
  readonly #bootstrap: BrainBootstrap
  readonly #ports: BrainPorts
  readonly #redactor = withNamedRedaction(createRedactor())
  readonly #logger: Logger
  readonly #hostPeer: HostPeer
  readonly #controls: ControlSource<RoutineControl>
  readonly #settings: SettingsObserver
  readonly #origin = new AsyncLocalStorage<RequestSource>()
  readonly #stopping = new AbortController()
  /** Freed by the end of this process, and by nothing before it. */
  #lock: FileLock | undefined
  /**
   * Set only when the start has finished, so `current` gives undefined until then, while
   * `#started` waits for `#starting`.
   */
  #runtime: BrainRuntime | undefined
  #starting: Promise<BrainRuntime> | undefined
  #endListening: (() => void) | undefined
  #cancelCacheFlush: (() => void) | undefined

  constructor(start: BrainStart, bootstrap: BrainBootstrap, ports: BrainPorts) {
    this.#start = start
    this.#bootstrap = bootstrap
    this.#ports = ports
    // The owner has done so already; a brain must not depend on it, because what it runs inherits this environment.
    sanitizeBrainEnv(process.env)
    const { dataDir, dev, terminalPath } = bootstrap
    followTerminal(process.env, terminalPath)
    this.#logger = createLogger({ dir: join(dataDir, 'logs'), redactor: this.#redactor, dev })
    logCrashes(this.#logger)
    this.#hostPeer = createPeer(framePort(ports.host), { methods: HostMethods, events: {} })
    // Controls that share a key from `replacedByNewer` replace each other. When their consumer
    // fails, the whole brain stops.
    this.#controls = createControlSource(replacedByNewer, () => {
      this.#logger.error('brain control consumer failed')
      void this.#stop()
    })
    // The router handles a request inside `#origin.run`, so `requestSource` can read the origin
    // anywhere along that asynchronous chain. Outside of it the store is empty and the source is
    // undefined.
    const router = businessPorts(joinParts(utilityPort(ports.business)), utilityPort(ports.mainBusiness), undefined, (origin, action) =>
      this.#origin.run(origin, action),
    )
    // The runtime gets this port instead of the router's, which is how the settings are seen on
    // their way out and passed to the owner.
    this.#settings = desktopSettingsPort(router, (settings) => start.parent.post({ type: 'settings', settings }))
  }

  run(): void {
    const { parent, timing, waiting } = this.#start
    const { status, durationMs } = timing.cache
    this.#logger[status === 2 ? 'warn' : 'info']({
      module: 'startup', event: 'compile_cache', status, durationMs: Math.round(durationMs),
    })
    const dispatch = createParentDispatcher({
      independent: this.#bootstrap.independent ?? false,
      logger: this.#logger,
      controls: this.#controls,
      settings: this.#settings,
      current: () => this.#runtime,
      started: () => this.#started(),
      post: (message) => parent.post(message),
      signal: this.#stopping.signal,
      stop: () => void this.#stop(),
    })
    this.#endListening = parent.onMessage(({ message }) => dispatch(message))
    // Must be set before the waiting messages are dispatched: a wake request among them calls
    // `#started`, which fails with "brain_not_ready" when there is no start to wait for.
    this.#starting = this.#startRuntime()
    this.#starting.then((runtime) => this.#ready(runtime), (error: unknown) => this.#failed(error))
    // A stop among these aborts the signal at once, and the messages after it are skipped.
    for (const message of waiting) if (!this.#stopping.signal.aborted) dispatch(message)
  }

  async #startRuntime(): Promise<BrainRuntime> {
    const { signal } = this.#stopping
    const { independent, version, ...bootstrap } = this.#bootstrap
    const identity = bundleIdentity(process.argv[1] ?? '', version)
    // The three run side by side, so the slowest sets the time, and the first to fail ends the
    // start.
    const [module, build] = await Promise.all([this.#loadRuntime(), identity, this.#reachHost()])
    // A stop during the waits above ends here, before the lock is taken and the runtime begins any
    // work.
    signal.throwIfAborted()
    // Taken before the runtime starts, so that two brains don't work on one data directory.
    // Getting no lock fails the start.
    this.#lock = lockBrain(bootstrap.dataDir)
    if (!this.#lock) throw new Error('brain_still_running')
    this.#runtime = await module.startDesktopBrain({
      ...bootstrap,
      version: `${version}:${build}`,
      ...(process.env['VESKBOT_LOCAL_GMAIL'] === '1' && { includeLocalGmail: true }),
      interactiveAttached: !independent,
      port: this.#settings.port,
      host: createBrainHost(this.#hostPeer, this.#logger, this.#controls),
      logger: this.#logger,
      redactor: this.#redactor,
      signal,
      requestSource: () => this.#origin.getStore(),
      startupProgress: this.#progressReporter(),
      // Lets the runtime ask whether controls are still waiting or being handled, which it can't
      // see from its own side.
      backgroundControlIdle: () => this.#controls.isIdle(),
    })
    return this.#runtime
  }

  async #loadRuntime() {
    const { startedAt, loaded } = this.#start.runtime
    // The import began before this class existed, so its length comes from the recorded times:
    // begun at 120 and loaded at 480, it logs 360 ms, however late this await comes.
    const { module, at } = await loaded
    this.#logger.info({
      module: 'startup', event: 'brain_runtime_import', ...roundedTimes({ durationMs: at - startedAt, startMs: startedAt, endMs: at }),
    })
    return module
  }

  async #reachHost(): Promise<void> {
    const call = { module: 'startup', method: 'host.backgroundState' }
    try {
      await waitForHost(this.#hostPeer, this.#logger, this.#stopping.signal)
    } catch (error) {
      // An abort is an expected end and isn't logged as a host failure, but it is still thrown so
      // that the start ends.
      if (!this.#stopping.signal.aborted) this.#logger.error({ ...call, event: 'host_rpc_failed', reason: shutdownReason(error) })
      throw error
    }
    this.#logger.info({ ...call, event: 'host_rpc_ready' })
  }

  /** One message for a phase and second is enough to show that the start moves on. */
  #progressReporter(): (phase: string) => void {
    let last = { phase: '', at: 0 }
    return (phase) => {
      const at = performance.now()
      // `last` moves only when something is posted. A phase posted at 5000 is dropped at 5400 and
      // posted again at 6000; a different phase at 5400 goes out at once.
      if (this.#stopping.signal.aborted || (phase === last.phase && at - last.at < 1_000)) return
      last = { phase, at }
      this.#start.parent.post({ type: 'startup-progress', phase })
    }
  }

  #ready(runtime: BrainRuntime): void {
    // The start can still succeed after a stop has begun. The owner then hears no "ready", and
    // `#stop` ends the runtime.
    if (this.#stopping.signal.aborted) return
    const { parent, timing } = this.#start
    // Has to follow the start, because the request goes to the listeners already on the settings
    // port and is lost when there are none.
    this.#settings.read()
    const { bootstrapAtMs } = timing
    this.#logger.info({
      module: 'startup',
      event: 'brain_process_ready',
      ...roundedTimes({ bootstrapAtMs, readyAtMs: performance.now() }),
      stages: roundedTimes(timing.stages),
    })
    parent.post({ type: 'ready' })
    this.#cancelCacheFlush = scheduleCacheFlush(runtime, timing.cache.location, this.#logger)
  }

  #failed(error: unknown): void {
    // A brain that is stopping reports this itself, when its other parts have ended.
    if (this.#stopping.signal.aborted) return
    const { parent } = this.#start
    // An error message that is itself a terminal reason is posted to the owner before the exit.
    // For other errors the owner sees only exit code 1.
    const { data: reason } = TerminalStartupReasonSchema.safeParse(error instanceof Error ? error.message : undefined)
    if (reason) {
      this.#logger.error({ module: 'startup', event: reason })
      parent.post({ type: 'startup-failed', reason })
    }
    this.#report('brain startup failed', error)
    this.#hostPeer.dispose()
    void parent.exit(1)
  }

  /** Messages and stacks may hold anything, so only developers get them. */
  #report(what: string, error: unknown): void {
    this.#logger.error(`${what} reason=${shutdownReason(error)}`)
    if (this.#bootstrap.dev && error instanceof Error) this.#logger.error(error.stack ?? error.message)
  }

  /** The runtime as soon as it runs. */
  async #started(): Promise<BrainRuntime> {
    // A failed start rejects here with its own error; a stop during the wait gives
    // "brain_not_ready" from the next line, even if the runtime came up.
    const runtime = await this.#starting
    this.#stopping.signal.throwIfAborted()
    if (!runtime) throw new Error('brain_not_ready')
    return runtime
  }

  async #stop(): Promise<void> {
    const { signal } = this.#stopping
    // Several paths lead here, such as the owner's message, a failing control and a failing
    // consumer. The first one does the work and the others return.
    if (signal.aborted) return
    this.#stopping.abort(new Error('brain_not_ready'))
    this.#cancelCacheFlush?.()
    this.#endListening?.()
    // The steps run in the order written. The start must settle first, since only then is it known
    // whether there is a runtime to stop, and the ports close last because the runtime may need
    // them while it stops.
    const steps: Readonly<Record<string, () => unknown>> = {
      startup: () => this.#starting?.catch((error: unknown) => {
        // `throwIfAborted` throws this very object, so comparing identity tells a start ended by
        // the stop from one that really failed.
        if (error !== signal.reason) throw error
      }),
      routine_controls: () => this.#controls.stop(),
      brain_stop: () => this.#runtime?.stop(),
      ports: () => {
        this.#hostPeer.dispose()
        for (const port of Object.values(this.#ports)) port.close()
      },
    }
    const failures: string[] = []
    for (const [name, step] of Object.entries(steps)) {
      // Each step has its own catch, so one that fails doesn't keep the later ones from running;
      // it only turns the exit code to 1.
      try {
        await step()
      } catch (error) {
        failures.push(`step=${name} reason=${shutdownReason(error)}`)
      }
    }
    if (failures.length > 0) this.#logger.error(`brain shutdown failed ${failures.join('; ')}`)
    await this.#start.parent.exit(failures.length > 0 ? 1 : 0)
  }
}

/** Only the newest of these says anything. */
const replacedByNewer = ({ type }: RoutineControl): string | undefined =>
  type === 'ui-active' || type === 'power-snapshot' ? type : undefined
