import type { UiNavigation } from '#contract/app/navigation.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Settings } from '#contract/settings/settings.ts'
import type { IndependentBackgroundState } from '#contract/wire/ownerState.ts'
import type { BackgroundPreferencesPatch } from '#contract/wire/preferences.ts'
import type { BackgroundStatus, BrainStatus } from '#contract/wire/status.ts'
import { Disposables } from '#platform/base/disposables.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import type { Shell } from '#platform/shell/api.ts'

import type { PrelaunchedBrain } from '../brain/process/fork.ts'
import { HostCapabilities } from '../host/capabilities/capabilities.ts'
import type { BrainHost } from '../host/brainHost.types.ts'
import { RoutineHost } from '../host/power/routineHost.ts'
import { createSecureStorage } from '../host/secrets/secureStorage.ts'
import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'
import { GUI_LAUNCH_FLAG } from '../startup/launchOwner.ts'
import type { DescriptorReservation } from '../startup/reservation.ts'
import type { StartupTiming } from '../startup/startupTiming.ts'
import { BrainCycle } from './brainCycle.ts'
import { createBackgroundClientLifetime } from './clientLifetime.ts'
import { type FirstClientGrace, createFirstClientGrace } from './firstClientGrace.ts'
import { type LoginManager, unavailableLoginManager } from './loginManager.ts'
import { spawnInterface } from './openInterface.ts'
import { createBackgroundOwnerLifecycle } from './orderedStop.ts'
import { answerControl, type ControlledOwner } from './ownerControls.ts'
import { OwnerPreferences } from './ownerPreferences.ts'
import { OwnerState } from './ownerState.ts'
import type { ControlClient } from './server/client.ts'
import { type BackgroundServer, createBackgroundServer } from './server/server.ts'
import { type StopReason, StopReport } from './stopReport.ts'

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
  prelaunchedBrain: PrelaunchedBrain
  reservation: DescriptorReservation
  loginManager?: LoginManager
}

const ORDINARY_ENDS: ReadonlySet<string> = new Set(['peer_closed', 'server_close'])
const GUI_GRACE_MS = 180_000
const GRACE_MS = 30_000

/** Runs the owner until it is asked to stop; the application quits when it has. */
export async function startBackgroundOwner(options: OwnerOptions): Promise<void> {
  if (!options.shell.app.hasLock) throw new Error('background_writer_lock_required')
  await new BackgroundOwner(options).start()
}

/** The one writer of the data folder: it serves the windows and keeps the brain. */
class BackgroundOwner implements ControlledOwner {
  readonly inOrder = createSerialQueue()
  readonly #options: OwnerOptions
  readonly #stopReport: StopReport
  readonly #preferences: OwnerPreferences
  readonly #events = new Disposables()
  readonly #state: OwnerState
  #startFailed = false
  #settings: Settings | undefined
  /** The client whose window the person looks at. */
  #focused: string | undefined
  /** Shown as soon as a window is there. */
  #navigation: UiNavigation | undefined

  readonly #lifecycle = createBackgroundOwnerLifecycle({
    requested: (failure) => this.#onStopRequested(failure),
    stopWriter: async () => {
      this.#stopReport.reached('writer_retire_started')
      await this.#cycle.retire()
      this.#stopReport.reached('writer_stopped')
    },
    release: async () => {
      this.#stopReport.reached('resources_disposed')
      await this.#options.reservation.release()
      this.#stopReport.reached('released')
    },
    finish: () => this.#finish(),
    failed: () => {
      this.#state.lifecycle = 'failed'
      this.#options.logger.error('Background shutdown failed; writer ownership retained; stop may retry')
    },
    disposeTimedOut: (resource) => this.#options.logger.warn({ module: 'startup', event: 'owner_dispose_timeout', resource }),
  })

  readonly #lifetime = createBackgroundClientLifetime({
    effectiveStop: () => this.#state.effectiveExitBehavior === 'stop',
    drain: () => this.#cycle.desktopClient(false),
    stop: () => this.#stop('gui_exit'),
    failed: () => this.#options.logger.warn('GUI exit/drain unconfirmed; writer retained until actual stop'),
  })

  readonly #grace: FirstClientGrace
  readonly #server: BackgroundServer
  readonly #routines: RoutineHost
  readonly #cycle: BrainCycle

  constructor(options: OwnerOptions) {
    this.#options = options
    const { shell, logger, redactor, reservation, version } = options
    const { descriptor } = reservation
    const { platform } = process
    this.#stopReport = new StopReport(logger)
    this.#state = new OwnerState(platform, { instance: descriptor.instance, version })
    this.#preferences = new OwnerPreferences(this.#state, options.loginManager ?? unavailableLoginManager(platform), logger)
    this.#grace = createFirstClientGrace(this.#launchedByInterface ? GUI_GRACE_MS : GRACE_MS, () => this.#onUnused())

    const storage = createSecureStorage(shell.secrets, logger, { platform })
    this.#server = createBackgroundServer({
      descriptor,
      methods: Methods,
      control: (client, control) => answerControl(this, client, control),
      disconnected: (id, pid) => this.#onDisconnected(id, pid),
      failed: () => logger.error('Background client drain failed'),
      log: (reason) => logger[ORDINARY_ENDS.has(reason) ? 'info' : 'warn'](`Background socket dropped: ${reason}`),
      requestTimedOut: (method) => logger.warn({ module: 'background', event: 'request_timeout', method }),
    })
    this.#routines = new RoutineHost({
      platform,
      power: shell.power,
      logger,
      send: (control) => this.brain?.control(control),
      tray() {},
    })
    const capabilities = new HostCapabilities({
      shell,
      logger,
      redactor,
      gui: this.#server.gui,
      foreground: () => this.#focused !== undefined,
      focusBot: (target) => this.#navigate(target),
    })
    this.#cycle = new BrainCycle({
      reservation,
      signal: this.signal,
      logger,
      host: {
        ...options,
        version: shell.app.version,
        storage,
        routines: this.#routines,
        capabilities,
        business: this.#server.port,
        onSettings: (settings) => this.#onSettings(settings),
      },
      connected: () => this.#lifetime.size > 0,
      preferences: (preferences) => {
        this.#state.preferences = preferences
      },
      status: (status, reason) => this.#onBrainStatus(status, reason),
      startupProgress: (phase) => this.#state.brainProgressed(phase),
    })
    this.#lifecycle.own(() => storage.dispose())
    this.#lifecycle.own(() => this.#server.close())
    this.#lifecycle.own(() => this.#routines.stop())
    this.#lifecycle.own(() => capabilities.dispose())
  }

  async start(): Promise<void> {
    const { shell, logger, timing, reservation } = this.#options
    this.#events.add(
      shell.app.onQuitRequest((request) => {
        request.cancel()
        this.#stop('app_quit').catch(() => {})
      }),
      shell.app.onAllWindowsClosed(() => {}),
      shell.app.onActivate(() => this.#open()),
    )
    await this.#lifecycle.initialize(async () => {
      await this.#server.listen()
      await reservation.socketPrivate()
      this.signal.throwIfAborted()
      timing.mark('owner_setup')
      timing.report(logger, 'owner_setup')
      try {
        await this.#cycle.launch()
      } catch (error) {
        // An owner whose data needs a newer version stays, to tell so.
        if (this.signal.aborted || !this.#state.startupFailure) throw error
      }
    })
  }

  get signal(): AbortSignal {
    return this.#lifecycle.signal
  }

  get brain(): BrainHost | undefined {
    return this.#cycle.host
  }

  requireBrain(): BrainHost {
    const { startupFailure, lifecycle } = this.#state
    if (!this.brain || lifecycle !== 'ready') throw new RpcError(RpcErrorCodes.closed, startupFailure ?? 'background_not_ready')
    return this.brain
  }

  state(): IndependentBackgroundState {
    return this.#state.record(this.#lifetime.size)
  }

  polled(): void {
    this.#grace.polled()
  }

  async attach(client: ControlClient): Promise<void> {
    await this.#cycle.desktopClient(true, () => this.#lifetime.attach(client.id))
    this.#grace.dispose()
    // It may have gone while the brain was told of it.
    if (client.closed) void this.#onDisconnected(client.id, client.pid).catch(() => {})
    if (this.#settings) this.#server.broadcast({ kind: 'settings', settings: this.#settings })
  }

  async detach(client: ControlClient, stop: boolean): Promise<void> {
    this.blur(client)
    await this.#lifetime.detach(client.id, stop)
  }

  focus(client: ControlClient, at: string): void {
    this.#focused = client.id
    this.#routines.focused(at)
  }

  blur({ id }: Pick<ControlClient, 'id'>): void {
    if (this.#focused === id) this.#focused = undefined
  }

  uiReady(brain: BrainHost): void {
    if (this.#navigation) brain.navigate(this.#navigation)
    this.#navigation = undefined
  }

  changePreferences(patch: BackgroundPreferencesPatch, brain: BrainHost): Promise<void> {
    return this.#preferences.change(patch, brain)
  }

  stopService(): void {
    this.#options.logger.info('audit background stop requested')
    this.#stopReport.because('stop_service')
    this.#lifecycle.requestStop()
  }

  get #launchedByInterface(): boolean {
    return this.#options.shell.app.argv.includes(GUI_LAUNCH_FLAG)
  }

  async #onDisconnected(id: string, pid: number): Promise<void> {
    this.blur({ id })
    await this.#lifetime.disconnected(id, pid)
  }

  #onBrainStatus(status: BrainStatus, reason: BackgroundStatus['reason']): void {
    if (this.signal.aborted) return
    this.#state.brainChanged(status, reason)
    if (status === 'ready') {
      const waitsForLogin = !this.#launchedByInterface && this.#state.preferences.startAtLogin
      if (!waitsForLogin) this.#grace.arm()
      this.#runLoginPolicy()
    }
    const { startupFailure } = this.#state
    this.#server.broadcast({ kind: 'status', state: { state: status, ...(startupFailure && { reason: startupFailure }) } })
  }

  #onSettings(settings: Settings): void {
    if (this.signal.aborted) return
    this.#settings = settings
    this.#options.shell.theme.source = settings.theme
    this.#runLoginPolicy()
    this.#server.broadcast({ kind: 'settings', settings })
  }

  #runLoginPolicy(): void {
    if (this.#settings && this.brain && this.#state.lifecycle === 'ready') {
      this.#preferences.runLoginPolicy(this.#settings.onboardingCompleted, this.brain)
    }
  }

  #onUnused(): void {
    void this.inOrder(async () => {
      const unused = this.#lifetime.size === 0 && this.#state.lifecycle === 'ready' && this.#state.effectiveExitBehavior === 'stop'
      // Not awaited: the stop itself may need the order of controls to go on.
      if (unused) this.#stop('startup_no_client').catch(() => {})
    })
  }

  #navigate(target: UiNavigation): void {
    this.#navigation = target
    this.#open()
  }

  #open(): void {
    if (this.signal.aborted) return
    if (this.#lifetime.size > 0) this.#server.broadcast({ kind: 'open' })
    else spawnInterface({ ...this.#options, failed: () => this.#options.logger.warn('GUI launch unavailable') })
  }

  #stop(reason: StopReason): Promise<void> {
    this.#stopReport.because(reason)
    return this.#lifecycle.stop()
  }

  #onStopRequested(failure: unknown): void {
    this.#startFailed = failure !== undefined
    this.#stopReport.requested(failure)
    this.#state.lifecycle = 'stopping'
    this.#grace.dispose()
    this.#lifetime.dispose()
    this.#server.broadcast({ kind: 'quit', stop: true })
  }

  #finish(): void {
    this.#stopReport.finished()
    this.#state.lifecycle = 'stopped'
    this.#events.dispose()
    // A start that failed is told by its caller, and by the exit code.
    if (!this.#startFailed) this.#options.shell.app.quit()
  }
}
