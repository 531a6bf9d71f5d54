/*
 * Keeps at most one brain process current and moves it from fork through bootstrap to ready, then
 * to exit and possibly another launch. Messages from the child enter through `#receive`, and
 * outgoing ones pass the `#ready` gate unless they are meant for a brain that is still starting or
 * stopping. Signals and navigation that come too early are kept until `#becomeReady` delivers
 * them. `#stopped`, `#hopeless` and `#replacing` decide whether an exit leads to a restart, so
 * they must be set before the child is ended.
 */
import { UiNavigationSchema, type UiNavigation } from '#contract/app/navigation.ts'
import type { BrainControl } from '#contract/brain/control.ts'
import { BrainReportSchema } from '#contract/brain/report.ts'
import { RoutineControlSchema, type BackgroundState, type RoutineControl } from '#contract/routines/power.ts'
import type { LiveActivityItem } from '#contract/runtime/liveActivity.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { BackgroundPreferences } from '#contract/wire/preferences.ts'
import type { BrainStatus, TerminalStartupReason } from '#contract/wire/status.ts'
import { Emitter } from '#platform/base/event.ts'

import { forkBrainProcess, type ForkedBrain, type PrelaunchedBrain } from '../brain/process/fork.ts'
import type { BrainHost, BrainHostOptions } from './brainHost.types.ts'
import type { Host } from './host.ts'
import { registerHostRpc } from './hostMethods.ts'
import { bootstrapBrain, type Launch } from './launch.ts'
import { openLaunchPorts, type MainPeer } from './launchPorts.ts'
import { TerminalPath } from './login/terminalPath.ts'
import { RoutineOutbox } from './power/routineOutbox.ts'
import { createBackgroundControl } from './supervision/backgroundControl.ts'
import { createBrainWakeBridge } from './supervision/brainWakeBridge.ts'
import { RestartPolicy } from './supervision/restartPolicy.ts'
import { retireBrain } from './supervision/retireBrain.ts'
import { watchLife } from './supervision/watchLife.ts'
import { watchStart } from './supervision/watchStart.ts'

/**
 * Wait between an exit and the next launch. `stop` and `#replace` clear the timer, so a launch
 * that was planned earlier cannot come in between.
 */
const RESTART_DELAY_MS = 250
/** Longer than a brain may go without an answer. */
const ANSWER_MS = 3_600_000

/** Starts the brain, and starts it again when it ends by itself. */
export function startBrainHost(options: BrainHostOptions): BrainHost {
  return new SupervisedBrain(options)
}

/**
 * `#state` is what was last reported, while the flags beside it say what is still permitted. Code
 * that talks to the brain should read `#ready`, which combines them, instead of testing `#state`
 * alone.
 */
class SupervisedBrain implements BrainHost {
  readonly #options: BrainHostOptions
  readonly #host: Host
  /**
   * Aborted at the end of `stop`, once the child is gone, so services see the host as open while
   * the brain is still being retired.
   */
  readonly #closing = new AbortController()
  readonly #becameReady = new Emitter<void>()
  /** What the services still have to do when no brain runs any more. */
  readonly #finishers: (() => unknown)[] = []
  readonly #terminalPath: TerminalPath
  readonly #outbox: RoutineOutbox
  /**
   * Both functions read `#ready` when they are called, so this one object serves every launch in
   * turn.
   */
  readonly #background = createBackgroundControl({
    available: () => this.#ready !== undefined,
    post: (message) => this.#ready?.child.post(message),
  })
  /**
   * Throws without a ready brain, whereas a background request checks `available` and its post is
   * silently skipped.
   */
  readonly backgroundSleep = createBrainWakeBridge((request) => {
    if (!this.#ready) throw new Error('brain_wake_unavailable')
    this.#ready.child.post(request)
  })
  #prelaunched: PrelaunchedBrain | undefined
  #state: BrainStatus = 'starting'
  #activeRuns = 0
  #liveActivity: readonly LiveActivityItem[] = []
  /**
   * Never reset. `stop` sets it, and so does a replacement whose old process could not be
   * confirmed dead.
   */
  #stopped = false
  /** The database is newer than this application, so that no launch can succeed. */
  #hopeless = false
  /**
   * True from the start of a replacement until the old child is gone. Meanwhile its exit must not
   * count as a crash, nor its late "ready" as a success.
   */
  #replacing = false
  #retirement: Promise<void> | undefined
  #current: Launch | undefined
  /**
   * Number of launches so far, which also serves as the identity of each. Requested replacements
   * count as well as crashes.
   */
  #epoch = 0
  #policy = new RestartPolicy()
  #restartTimer: NodeJS.Timeout | undefined
  /**
   * One slot, not a queue: a newer target replaces one that still waits.
   */
  #navigation: UiNavigation | undefined

  constructor(options: BrainHostOptions) {
    this.#options = options
    const { dataDir, originalEnv, logger } = options
    this.#prelaunched = options.prelaunchedBrain
    this.#terminalPath = new TerminalPath(dataDir, originalEnv, logger)
    this.#outbox = new RoutineOutbox(logger)
    this.#host = {
      ...options,
      closing: this.#closing.signal,
      onReady: this.#becameReady.event,
      tell: (control) => this.#tell(control),
      requirePeer: () => this.requirePeer(),
      backgroundState: () => this.backgroundState(),
      onStop: (finish) => void this.#finishers.push(finish),
    }
    // Must stay last, because the launch already uses the host object, the outbox and the terminal
    // path set up above.
    this.#launch()
  }

  /**
   * Gives the peer as soon as a child is current, even before it is ready. A caller that needs a
   * ready brain has to wait for that separately.
   */
  requirePeer(): MainPeer {
    if (this.#current) return this.#current.ports.mainPeer
    throw new RpcError(RpcErrorCodes.closed, 'brain_disconnected')
  }

  desktopClient(connected: boolean): Promise<BackgroundPreferences> {
    return this.#background.request({ operation: 'client', connected })
  }

  preferences(preferences?: BackgroundPreferences): Promise<BackgroundPreferences> {
    // The key is left out entirely when nothing is given, which makes the request a read instead
    // of a replacement.
    return this.#background.request({ operation: 'preferences', ...(preferences && { preferences }) })
  }

  control(raw: RoutineControl): void {
    if (this.#stopped) return
    // Checked before it is queued, so a malformed signal throws at its caller and not later during
    // the flush.
    const control = RoutineControlSchema.parse(raw)
    if (this.#ready) this.#tell(control)
    else this.#outbox.push(control)
  }

  navigate(target: UiNavigation): void {
    if (this.#stopped) return
    this.#navigation = UiNavigationSchema.parse(target)
    this.#deliverNavigation()
  }

  backgroundState(): BackgroundState {
    const launch = this.#current
    // A stopped host whose last state was "ready" answers "stopped", but a failure stays visible
    // as "failed". The restart count is one less than the launches, kept at 0 when none succeeded:
    // three launches give 2.
    return {
      state: this.#stopped && this.#state !== 'failed' ? 'stopped' : this.#state,
      startedAt: launch?.startedAt ?? null,
      uptimeMs: launch ? Math.floor(performance.now() - launch.forkedAt) : 0,
      restartCount: Math.max(0, this.#epoch - 1),
      at: new Date().toISOString(),
    }
  }

  /**
   * Refusals are thrown at once, while nothing is ended until the returned function is called.
   * `#replace` checks the flags again, since they may have changed in between.
   */
  requestRestart(): () => void {
    if (this.#stopped || this.#hopeless) throw new RpcError(RpcErrorCodes.closed, 'brain_restart_unavailable')
    if (this.#replacing) throw new RpcError(RpcErrorCodes.busy, 'brain_restart_unavailable')
    this.#options.logger.info('audit background.restart requested')
    return () => void this.#replace()
  }

  async stop(): Promise<void> {
    const { routines, logger } = this.#options
    // Read before `#endUse` ends the routines. It is posted straight to the child, as the host
    // counts as unready from the next step on.
    const activity = routines.activity()
    if (activity && this.#current && !this.#stopped) {
      try {
        this.#current.child.post(activity)
      } catch {
        logger.warn('last UI activity flush unavailable')
      }
    }
    // Set before the child is retired. Otherwise `#exited` would take the exit for a crash and
    // plan a restart.
    this.#stopped = true
    clearTimeout(this.#restartTimer)
    this.#outbox.clear()
    this.#navigation = undefined
    this.#terminalPath.dispose()
    this.#endUse()
    // If the exit cannot be confirmed this rejects, and the steps below do not run: the finishers
    // rely on no brain being left.
    await this.#retire()
    this.#closing.abort(new RpcError(RpcErrorCodes.closed, 'host_closed'))
    // `splice(0)` empties the list, so a second `stop` does not run the same finishers again.
    await Promise.all(this.#finishers.splice(0).map((finish) => finish()))
  }

  /** The launch that can be talked to. */
  get #ready(): Launch | undefined {
    return this.#state === 'ready' && !this.#stopped && !this.#replacing ? this.#current : undefined
  }

  /**
   * Drops the message when no brain is ready. Callers that must not lose it check first or use the
   * outbox.
   */
  #tell(control: BrainControl): void {
    this.#ready?.child.post(control)
  }

  /**
   * Outside "ready" the listeners get 0 runs and an empty list, whatever the brain last said. On
   * "ready" they get the values collected since the launch. The status comes last, after the
   * figures that belong to it.
   */
  #setState(state: BrainStatus, reason?: TerminalStartupReason): void {
    this.#state = state
    this.#options.onActiveRuns?.(state === 'ready' ? this.#activeRuns : 0)
    if (state === 'ready') this.#options.onInbox?.()
    this.#options.onLiveActivity?.(state === 'ready' ? this.#liveActivity : [])
    this.#options.onStatus?.(state, reason)
  }

  #launch(): void {
    const { shell, business, bootstrapSignal, logger, routines, onChild, onStartupProgress } = this.#options
    // An existing `#current` also stops the launch, so two brains never share the data folder
    // through this host.
    if (this.#stopped || this.#hopeless || this.#current || bootstrapSignal.aborted) return
    let brain: ForkedBrain
    try {
      brain = this.#prelaunched?.take() ?? forkBrainProcess(this.#options)
    } catch {
      logger.error('brain process launch failed')
      // No child exists, so no exit will follow and no timer is set. A requested restart can still
      // try again.
      this.#setState('failed')
      return
    }
    this.#prelaunched = undefined
    const epoch = ++this.#epoch
    const { child, at: forkedAt } = brain
    const watchdog = watchStart({
      child, launch: epoch, forkedAt, app: shell.app, logger, onWorking: (phase) => onStartupProgress?.(phase),
    })
    const use = new AbortController()
    const caller = { epoch, ended: use.signal, onBusyChange: (busy: boolean) => watchdog.setBusy(busy) }
    const ports = openLaunchPorts(shell, business, (port) => registerHostRpc(port, this.#host, caller))
    // The figures of the previous brain must not show up when this one becomes ready.
    this.#activeRuns = 0
    this.#liveActivity = []
    // The count is always stored but passed on only when this launch is the ready one. A count of
    // 2 that arrives during startup is held back and reported by `#setState('ready')`.
    ports.mainPeer.on('runtime.activeRuns', ({ count }) => {
      this.#activeRuns = count
      if (this.#ready?.epoch === epoch) this.#options.onActiveRuns?.(count)
    })
    ports.mainPeer.on('runtime.liveActivity', ({ items }) => {
      this.#liveActivity = items
      if (this.#ready?.epoch === epoch) this.#options.onLiveActivity?.(items)
    })
    ports.mainPeer.on('inbox.changed', () => this.#options.onInbox?.())
    const launch: Launch = { epoch, child, ports, watchdog, use, forkedAt, startedAt: new Date().toISOString() }
    // Set before the handlers are attached, because `#receive` and `#failed` ignore a launch that
    // is not the current one.
    this.#current = launch
    onChild?.(child)
    routines.begin(epoch)
    child.onMessage((message) => this.#receive(launch, message))
    child.onError(() => this.#failed(launch))
    child.onExit((code) => this.#exited(launch, code))
    void this.#bootstrap(launch)
  }

  async #bootstrap(launch: Launch): Promise<void> {
    // A function rather than a value, so that each call sees a stop, replacement or abort that
    // happened during the bootstrap.
    const isWanted = (): boolean =>
      launch === this.#current && !this.#stopped && !this.#replacing && !this.#options.bootstrapSignal.aborted
    if (!await bootstrapBrain(launch, this.#options, this.#terminalPath, isWanted)) return
    await this.#terminalPath.refresh((path) => {
      // By then it may be another brain that was given the folders of before.
      if (this.#current?.bootstrappedAt !== undefined) this.#current.child.post({ type: 'terminal_path', path })
    })
  }

  #receive(launch: Launch, message: unknown): void {
    // The wake bridge looks at each message first and takes its own. What it leaves is parsed as a
    // report, and anything unrecognised matches no case and is ignored.
    if (launch !== this.#current || this.#stopped || this.backgroundSleep.receive(message)) return
    const report = BrainReportSchema.safeParse(message).data
    switch (report?.type) {
      case 'startup-progress':
        launch.watchdog.progress(report.phase)
        return this.#options.onStartupProgress?.(report.phase)
      case 'startup-failed':
        // Set before the state is reported. The exit that follows then returns early in `#exited`,
        // and the reason stays the last state.
        this.#hopeless = true
        launch.watchdog.stop()
        return this.#setState('failed', report.reason)
      case 'background-reply':
        return this.#background.settle(report)
      case 'ready':
        // One that is being replaced may not have heard so yet.
        if (!this.#replacing) this.#becomeReady(launch)
        return
      case 'settings':
        return this.#options.onSettings?.(report.settings)
    }
  }

  /**
   * The order matters: `#tell` and `#deliverNavigation` send nothing until the state is "ready".
   * Waiting signals go out before the routines and the listeners hear of it, so these find the
   * earlier signals already sent.
   */
  #becomeReady({ epoch, child, ports, watchdog, use, forkedAt, bootstrappedAt }: Launch): void {
    const { shell, logger, routines, onReady } = this.#options
    watchdog.stop()
    // Runs beside the rest until `use` is aborted. Killing an unresponsive brain leads to
    // `#exited`, and so to the usual restart rules.
    void watchLife({
      // Each peer answers this one by itself.
      ask: () => ports.mainPeer.call('events.resume', { afterSeq: Number.MAX_SAFE_INTEGER }, { timeoutMs: ANSWER_MS }),
      cpuSeconds: async () => child.pid === undefined ? undefined : shell.app.cpuSeconds(child.pid),
      kill: () => child.kill(),
      logger,
      signal: use.signal,
    })
    logger.info({
      module: 'startup',
      event: 'brain_ready',
      launch: epoch,
      spawnToReadyMs: Math.round(performance.now() - forkedAt),
      spawnToBootstrapMs: bootstrappedAt && Math.round(bootstrappedAt - forkedAt),
      sinceProcessMs: Math.round(process.uptime() * 1000),
    })
    this.#setState('ready')
    this.#outbox.flush((control) => this.#tell(control))
    routines.ready()
    this.#becameReady.fire()
    this.#deliverNavigation()
    onReady?.()
  }

  #deliverNavigation(): void {
    if (!this.#ready || !this.#navigation) return
    this.#tell({ type: 'navigate', target: this.#navigation })
    // Cleared once sent, so a brain that restarts later does not take the pages back to an old
    // place.
    this.#navigation = undefined
  }

  /**
   * "failed" need not be final here. The kill causes an exit, and `#exited` may then report
   * "restarting".
   */
  #failed(launch: Launch): void {
    if (launch !== this.#current) return
    this.#endUse()
    this.#options.logger.error('brain fatal process error')
    this.#setState('failed')
    launch.child.kill()
  }

  #exited(launch: Launch, code: number): void {
    const { logger } = this.#options
    // Needs `#current`, so it comes before that is cleared. Clearing it in turn is what allows the
    // next `#launch`.
    this.#endUse()
    this.#current = undefined
    launch.ports.dispose()
    this.backgroundSleep.disconnected()
    this.#background.fail(new Error('brain_disconnected'))
    // In these cases someone else decides what follows: `stop` and `#replace` wait for this exit,
    // and a hopeless start has reported its reason already.
    if (this.#stopped || this.#replacing || this.#hopeless) return
    logger.warn(`brain exited code=${code}`)
    // The policy remembers earlier exits and answers "failed" when they come too close together.
    // Three crashes in quick succession give "restarting", "restarting", "failed".
    if (this.#policy.recordExit(Date.now()) === 'failed') {
      this.#setState('failed')
      logger.error('brain restart limit reached')
    } else {
      this.#setState('restarting')
      this.#restartTimer = setTimeout(() => this.#launch(), RESTART_DELAY_MS)
    }
  }

  /** The current launch can claim nothing any more, though its process may still run. */
  #endUse(): void {
    this.#options.routines.end()
    // Ends the life watch and the claims of the host methods. It may run twice for one launch,
    // first on `stop` and again on exit, and the second abort has no effect.
    this.#current?.use.abort()
    this.#current?.watchdog.stop()
  }

  /** Resolves when no child runs; whoever asks meanwhile waits for the same end. */
  #retire(): Promise<void> {
    if (!this.#current) return Promise.resolve()
    // A `stop` during a replacement joins the retirement under way. The field is cleared
    // afterwards, so that the next child gets a retirement of its own.
    this.#retirement ??= retireBrain(this.#current.child, this.#options.logger).finally(() => {
      this.#retirement = undefined
    })
    return this.#retirement
  }

  async #replace(): Promise<void> {
    if (this.#stopped || this.#replacing || this.#hopeless) return
    // A restart may already be planned after a crash, and this replacement takes its place.
    clearTimeout(this.#restartTimer)
    this.#replacing = true
    this.#endUse()
    this.#setState('restarting')
    try {
      await this.#retire()
    } catch {
      // The old process may still be using the data folder, so no further launch is allowed from
      // here on.
      this.#stopped = true
      this.#options.logger.error('brain exit unconfirmed, restart blocked')
      this.#setState('failed')
      return
    } finally {
      // Runs even after the return above, and before `#launch`, so that the new brain's "ready" is
      // accepted.
      this.#replacing = false
    }
    // A restart that was asked for starts with no recorded crashes. If `stop` was called during
    // the wait, `#launch` returns without starting anything.
    this.#policy = new RestartPolicy()
    this.#launch()
  }
}
