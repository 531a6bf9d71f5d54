/*
 * Builds the background owner and connects its parts by callbacks. `start` opens the server and
 * then launches the brain; from there, settings, status and activity come up through the brain
 * cycle and go on to the state, the desktop, the island and the connected windows. Many callbacks
 * name parts that are made later in the constructor, so they look them up through `this` when
 * called. A stop from whatever side goes through the one lifecycle, whose signal many parts share:
 * first the brain ends, then the owned resources, then the reservation is released.
 */
import { inboxTotal } from '#contract/inbox/total.ts'
import { Methods } from '#contract/methods.ts'
import type { Settings } from '#contract/settings/settings.ts'
import type { OwnerLifecycle } from '#contract/wire/ownerState.ts'
import type { BackgroundStatus, BrainStatus } from '#contract/wire/status.ts'
import { Disposables } from '#platform/base/disposables.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import type { Shell } from '#platform/shell/api.ts'

import type { PrelaunchedBrain } from '../brain/process/fork.ts'
import { RoutineHost } from '../host/power/routineHost.ts'
import { RoutineOutbox } from '../host/power/routineOutbox.ts'
import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'
import { GUI_LAUNCH_FLAG, launcherPid } from '../startup/ownerProcess.ts'
import type { DescriptorReservation } from '../startup/reservation.ts'
import type { StartupTiming } from '../startup/startupTiming.ts'
import { BrainCycle } from './brainCycle.ts'
import { createIslandWindow } from './island/islandWindow.ts'
import { LiveIsland } from './island/liveIsland.ts'
import { openKeyring } from './keyring/keyring.ts'
import { createLoginManager } from './login/createLoginManager.ts'
import { createBackgroundOwnerLifecycle } from './orderedStop.ts'
import { answerControl, type ControlledOwner } from './ownerControls.ts'
import { OwnerClients } from './ownerClients.ts'
import { OwnerDesktop } from './ownerDesktop.ts'
import { OwnerPreferences } from './ownerPreferences.ts'
import { OwnerState } from './ownerState.ts'
import { ProviderImportReview } from './providerImportReview.ts'
import { type BackgroundServer, createBackgroundServer } from './server/server.ts'
import { StandbyOwner, type StandbyPhase, type WakeReason } from './standby/standbyOwner.ts'
import { type StopReason, StopReport } from './stopReport.ts'
import { UpdateProxy } from './updateProxy.ts'

export interface OwnerOptions {
  shell: Shell
  dataDir: string
  /** The folder of the processes' code. */
  outputDir: string
  resourcesDir: string
  /** The application's version and its build, joined by a colon. */
  version: string
  dev: boolean
  originalEnv: NodeJS.ProcessEnv
  logger: Logger
  redactor: Redactor
  timing: StartupTiming
  /** Started early, where that was possible. */
  prelaunchedBrain: PrelaunchedBrain | undefined
  reservation: DescriptorReservation
}

/** A brain that sleeps is as good as one that works: whoever needs it gets it. */
const LIFECYCLES = {
  working: 'ready',
  preparing: 'ready',
  prepared: 'ready',
  standby: 'ready',
  waking: 'starting',
  unavailable: 'failed',
} as const satisfies Record<StandbyPhase, OwnerLifecycle>

/** Runs the owner until it is asked to stop; the application quits when it has. */
export async function startBackgroundOwner(options: OwnerOptions): Promise<void> {
  // Checked before anything is built, so a process without the lock gets no server and no brain.
  if (!options.shell.app.hasLock) throw new Error('background_writer_lock_required')
  // Resolves once the start is through, or after the whole stop if one was asked for meanwhile.
  // After that the owner lives on by its events.
  await new BackgroundOwner(options).start()
}

/** The one writer of the data folder: it serves the windows and keeps the brain. */
class BackgroundOwner implements ControlledOwner {
  readonly inOrder = createSerialQueue()
  readonly state: OwnerState
  readonly preferences: OwnerPreferences
  readonly clients: OwnerClients
  readonly server: BackgroundServer
  readonly desktop: OwnerDesktop
  readonly island: LiveIsland
  readonly routines: RoutineHost
  readonly cycle: BrainCycle
  readonly providerImport: ProviderImportReview
  readonly updateProxy: UpdateProxy
  /** Only a Mac keeps an owner for long that no window needs. */
  readonly standby: StandbyOwner | undefined
  /** The routines' signals for a brain that is asleep. */
  readonly #outbox: RoutineOutbox
  /**
   * Control requests being answered now. Two that overlap take it from 0 to 2 and back; above 0
   * the brain may not go to sleep.
   */
  #controls = 0
  readonly #options: OwnerOptions
  readonly #stopReport: StopReport
  readonly #events = new Disposables()
  /**
   * Set when the stop is requested. After a failed start the windows are not told to quit, and
   * `#finish` leaves the application's end to the caller.
   */
  #startFailed = false
  /**
   * Set only by a stop for `stop_service`; after other stops it is undefined and the registration
   * for login stays.
   */
  #unregisterLogin: (() => Promise<void>) | undefined

  /**
   * Made before the constructor's body runs, so `this.signal` can be handed to the parts there.
   * The steps read the other fields only when they are called, as these do not exist yet.
   */
  readonly #lifecycle = createBackgroundOwnerLifecycle({
    requested: (failure) => this.#onStopRequested(failure),
    prepareStop: async () => {
      // Done while the brain still runs. What comes back is kept for `#finish`, the very last
      // step.
      if (this.#stopReport.reason === 'stop_service') this.#unregisterLogin = await this.preferences.quiesceLogin()
      this.#stopReport.reached('prepared')
    },
    stopWriter: async () => {
      this.#stopReport.reached('writer_retire_started')
      // `stop` gives a promise, so exactly one of the two runs: the standby's stop where there is
      // a standby, else the retirement of the brain. If it fails, the lifecycle goes no further
      // and the data folder is not released.
      await (this.standby?.stop() ?? this.cycle.retire())
      this.#stopReport.reached('writer_stopped')
    },
    release: async () => {
      this.#stopReport.reached('resources_disposed')
      try {
        // A failure is caught here so that the step counts as done and the owner can still finish.
        await this.#options.reservation.release()
        this.#stopReport.reached('released')
      } catch {
        // The next owner takes over what is left, but only once this one has ended and its lock with it.
        this.#options.logger.warn('Background record left behind')
      }
    },
    finish: () => this.#finish(),
    failed: () => {
      this.state.update({ lifecycle: 'failed' })
      this.#options.logger.error('Background shutdown failed; writer ownership retained; stop may retry')
    },
    disposeTimedOut: (resource) => this.#options.logger.warn({ module: 'startup', event: 'owner_dispose_timeout', resource }),
  })

  constructor(options: OwnerOptions) {
    this.#options = options
    this.#outbox = new RoutineOutbox(options.logger)
    const { shell, dataDir, dev, originalEnv: env, logger, reservation, version } = options
    const { descriptor } = reservation
    const { platform } = process
    this.#stopReport = new StopReport(logger)
    this.state = new OwnerState(platform, { instance: descriptor.instance, version })
    const loginManager = createLoginManager(platform, dev, { dataDir, executable: shell.app.executable, env })
    this.preferences = new OwnerPreferences(this.state, loginManager, logger)
    this.clients = new OwnerClients({
      state: this.state,
      logger,
      launchedByInterface: shell.app.argv.includes(GUI_LAUNCH_FLAG),
      launcherPid: launcherPid(shell.app.argv),
      inOrder: this.inOrder,
      drain: () => this.cycle.desktopClient(false),
      stop: (reason) => this.#stop(reason),
      changed: () => this.desktop.refresh(),
      focusChanged: () => this.island.refresh(),
    })

    // Without the interface's flag the owner counts as started by the login. Except on Windows,
    // the key ring is then held back until the gate is 30 seconds old and has seen the session
    // settled for 3 seconds.
    const keyring = openKeyring({
      shell,
      platform,
      launchedAtLogin: !shell.app.argv.includes(GUI_LAUNCH_FLAG),
      logger,
      // `desktop` is assigned only further down. That is early enough, as a notice comes 30
      // seconds after a failure at the soonest.
      notice: (raised) => this.desktop.noticeKeyring(raised),
    })
    this.server = createBackgroundServer({
      descriptor,
      methods: Methods,
      control: async (client, control) => {
        // Counted down in `finally`, since a request that fails would otherwise keep the brain
        // from sleeping for good.
        this.#controls++
        try {
          return await answerControl(this, client, control)
        } finally {
          this.#controls--
        }
      },
      disconnected: (id, pid) => {
        this.providerImport.dismiss(id)
        return this.clients.disconnected(id, pid)
      },
      failed: () => logger.error('Background client drain failed'),
      log: (reason) => logger.warn(`Background socket dropped: ${reason}`),
      requestTimedOut: (method) => logger.warn({ module: 'background', event: 'request_timeout', method }),
    })
    this.updateProxy = new UpdateProxy({ gui: this.server.gui, attached: () => this.clients.attached > 0, logger })
    this.desktop = new OwnerDesktop({
      ...options,
      state: this.state,
      signal: this.signal,
      wake: () => this.#wakeUnasked('gui'),
      attached: () => this.clients.attached > 0,
      broadcast: (message) => this.server.broadcast(message),
      countInbox: async (signal) => {
        const { host } = this.cycle
        // Without a host the count is 0, and no brain is started just to count.
        return host ? inboxTotal(await host.requirePeer().call('inbox.counts', undefined, { signal })) : 0
      },
      // The lifecycle has already reported a failed stop through `failed`; the empty `catch` only
      // keeps the rejection from going unhandled.
      quit: () => void this.#stop('tray_quit').catch(() => {}),
    })
    this.island = new LiveIsland({
      platform,
      env,
      logger,
      inForeground: () => this.clients.inForeground,
      open: (target) => this.desktop.navigate(target),
      createWindow: (open) => createIslandWindow({ ...options, open }),
    })
    this.providerImport = new ProviderImportReview({ open: () => this.desktop.open(), logger })
    this.routines = new RoutineHost({
      platform,
      power: shell.power,
      logger,
      send: (control) => {
        // Kept or sent before the wake below, so that the launch it brings about finds the signal
        // in the outbox. Signals other than `power-event` wake nobody and wait there for the next
        // launch.
        if (this.cycle.host) this.cycle.host.control(control)
        else this.#outbox.push(control)
        if (control.type === 'power-event') this.#wakeUnasked('power')
      },
      tray: (update) => this.desktop.updateRoutines(update),
    })
    // The options are spread first, so the fields after them win: `version` is here the
    // application's version alone, without the build that `options.version` carries.
    this.cycle = new BrainCycle({
      reservation,
      signal: this.signal,
      logger,
      host: {
        ...options,
        version: shell.app.version,
        storage: keyring.storage,
        routines: this.routines,
        gui: this.server.gui,
        setUpdateProxy: (url) => this.updateProxy.set(url),
        foreground: () => this.clients.inForeground,
        focusBot: (target) => this.desktop.navigate(target),
        business: this.server.port,
        onSettings: (settings) => this.#onSettings(settings),
        onInbox: () => this.desktop.refreshInbox(),
        onActiveRuns: (count) => this.desktop.updateActiveRuns(count),
        onLiveActivity: (items) => this.island.activity(items),
      },
      connected: () => this.clients.attached > 0,
      preferences: (preferences) => this.state.update({ preferences }),
      status: (status, reason) => this.#onBrainStatus(status, reason),
      startupProgress: (phase) => this.state.brainProgressed(phase),
    })
    // Elsewhere it stays undefined: the brain is then launched and retired directly, and `wake`
    // does nothing.
    if (platform === 'darwin') this.standby = this.#createStandby()
    // Disposed of in reverse: the island first, the key ring last. The place in the warning about
    // an overdue resource follows this order, so 0 is the key ring and 4 the island.
    this.#lifecycle.own(() => keyring.stop())
    this.#lifecycle.own(() => this.server.close())
    this.#lifecycle.own(() => this.routines.stop())
    this.#lifecycle.own(() => this.desktop.dispose())
    this.#lifecycle.own(() => this.island.dispose())
  }

  async start(): Promise<void> {
    const { shell, logger, timing, reservation } = this.#options
    // Subscribed before the start begins, so that a request to quit during it is caught too.
    this.#events.add(
      shell.app.onQuitRequest((request) => {
        // The application may not quit before the ordered stop is through; `#finish` then asks for
        // it again.
        request.cancel()
        this.#stop('app_quit').catch(() => {})
      }),
      shell.app.onAllWindowsClosed(() => {}),
      shell.app.onActivate(() => this.desktop.open()),
      this.state.onChange(() => this.desktop.refresh()),
    )
    // An error thrown in here brings about the ordered stop and is then passed to the caller. A
    // stop asked for meanwhile waits until this function has settled.
    await this.#lifecycle.initialize(async () => {
      // Before the brain is launched, so that windows can connect while that still takes time.
      await this.server.listen()
      await reservation.socketPrivate()
      // A stop may have been asked for during the two waits; the brain is then not launched at
      // all.
      this.signal.throwIfAborted()
      // Not waited for, so a slow answer about the login registration does not hold up the brain.
      void this.preferences.refresh()
      this.desktop.refresh()
      timing.mark('owner_setup')
      timing.report(logger, 'owner_setup')
      try {
        await (this.standby?.wake('host') ?? this.cycle.launch())
        this.standby?.start()
      } catch (error) {
        // An owner whose data needs a newer version stays, to tell so.
        if (this.signal.aborted || !this.state.startupFailure) throw error
      }
    })
  }

  /** Resolves when the brain is there, or can't be brought back by being asked for. */
  async wake(reason: WakeReason): Promise<void> {
    // Also resolves at once during a stop, after a startup failure or without a standby, so a
    // caller can't conclude from it that a brain is there.
    if (!this.signal.aborted && !this.state.startupFailure) await this.standby?.wake(reason)
  }

  /**
   * For wakes that no caller waits for: a failure becomes a warning instead of an unhandled
   * rejection.
   */
  #wakeUnasked(reason: WakeReason): void {
    this.wake(reason).catch(() => this.#options.logger.warn(`Brain wake unavailable (${reason})`))
  }

  #createStandby(): StandbyOwner {
    return new StandbyOwner({
      signal: this.signal,
      // One attached window or one control being answered is enough to keep the brain awake. The
      // phases `preparing` and `prepared` also count as `ready`, so going to sleep does not by
      // itself end the eligibility.
      eligible: () =>
        !this.signal.aborted &&
        this.#controls === 0 &&
        this.clients.attached === 0 &&
        this.state.lifecycle === 'ready' &&
        this.state.effectiveExitBehavior === 'continue',
      brain: () => this.cycle.host?.backgroundSleep,
      // The kept signals are sent only after the launch has succeeded; if it fails, they stay in
      // the outbox.
      launch: async () => {
        await this.cycle.launch()
        this.#outbox.flush((control) => this.cycle.host?.control(control))
      },
      retire: () => this.cycle.retire(),
      changed: (phase) => this.#onStandby(phase),
      failed: () => this.#options.logger.warn('Background lifecycle unavailable; writer claim retained'),
    })
  }

  #onStandby(brainPhase: StandbyPhase): void {
    // Phase and lifecycle change in one update, so they fit together: `standby` goes with `ready`,
    // `waking` with `starting`.
    this.state.update({ brainPhase, lifecycle: LIFECYCLES[brainPhase] })
  }

  get signal(): AbortSignal {
    return this.#lifecycle.signal
  }

  stopService(): void {
    this.#options.logger.info('audit background stop requested')
    // The reason must be set first: `requestStop` reports the request at once, and `prepareStop`
    // later reads the reason to decide about the login registration. The steps themselves wait 25
    // milliseconds, so that the answer to this control can go out.
    this.#stopReport.because('stop_service')
    this.#lifecycle.requestStop()
  }

  #onBrainStatus(status: BrainStatus, reason: BackgroundStatus['reason']): void {
    // A brain that ends during the stop still reports its status, which must not replace
    // `stopping`.
    if (this.signal.aborted) return
    this.state.brainChanged(status, reason)
    // The standby is told only of failures that are no startup failure; with one, `wake` no longer
    // reaches it anyway.
    if (status === 'failed' && !this.state.startupFailure) this.standby?.unavailable()
    if (status === 'ready') {
      this.clients.expect()
      this.#runLoginPolicy()
    }
    // Read after `brainChanged`, so that the message tells the state as it is with this status
    // taken in.
    const { startupFailure } = this.state
    this.server.broadcast({ kind: 'status', state: { state: status, ...(startupFailure && { reason: startupFailure }) } })
  }

  #onSettings(settings: Settings): void {
    if (this.signal.aborted) return
    // The desktop takes the settings first, as the island needs its `language` and the login
    // policy reads its `settings`.
    this.desktop.applySettings(settings)
    this.island.settings(settings, this.desktop.language)
    this.#runLoginPolicy()
    this.server.broadcast({ kind: 'settings', settings })
  }

  #runLoginPolicy(): void {
    const { settings } = this.desktop
    const { host } = this.cycle
    // Settings and readiness may come in either order. Both call this method, and it goes on only
    // when the settings, the host and the `ready` lifecycle are all there.
    if (!settings || !host || this.state.lifecycle !== 'ready') return
    this.preferences.runLoginPolicy(settings.onboardingCompleted, host, () => this.desktop.notifyLoginDefault())
  }

  #stop(reason: StopReason): Promise<void> {
    // Set before the stop, which reports the request within the same call.
    this.#stopReport.because(reason)
    return this.#lifecycle.stop()
  }

  #onStopRequested(failure: unknown): void {
    // Runs once, at the first request. `failure` is there only if the start failed before anybody
    // asked for a stop.
    this.#startFailed = failure !== undefined
    this.#stopReport.requested(failure)
    this.state.update({ lifecycle: 'stopping' })
    this.standby?.requestStop()
    this.clients.dispose()
    this.providerImport.dispose()
    // Whoever waits for an owner that can't start is told so by its window, which must stay for that.
    if (!this.#startFailed) this.server.broadcast({ kind: 'quit', stop: true })
  }

  async #finish(): Promise<void> {
    // Comes after the folder is released, as unregistering may end this very process.
    if (this.#unregisterLogin) {
      this.#stopReport.reached('login_unregister_started')
      // A registration that can't be removed is only warned about, so that the owner still quits.
      await this.#unregisterLogin().catch(() => this.#options.logger.warn('Sign-in registration left behind'))
    }
    this.#stopReport.finished()
    this.state.update({ lifecycle: 'stopped' })
    // Must come before `quit`, or the handler from `start` would cancel this request as well.
    this.#events.dispose()
    // A start that failed is told by its caller, and by the exit code.
    if (!this.#startFailed) this.#options.shell.app.quit()
  }
}
