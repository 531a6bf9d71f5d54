import type { ShellNavigation } from '#contract/app/navigation.ts'
import { PRODUCT_UPDATES } from '#contract/app/product.ts'
import { EXPORT_LOGS_CHANNEL, RENDERER_READY_CHANNEL } from '#contract/desktop/channels.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { type BackgroundStatus, BackgroundStatusSchema } from '#contract/wire/status.ts'
import { Disposables } from '#platform/base/disposables.ts'

import { decodeFrameWire } from '../startup/frameWire.ts'
import { createStartupWake } from '../startup/startupWake.ts'
import { attachOwner } from './attachOwner.ts'
import { serveBackgroundRequests } from './backgroundRequests.ts'
import { createGuiBusiness, type GuiBusiness } from './business.ts'
import type { GuiClientOptions } from './client.ts'
import type { ClientState } from './clientState.ts'
import { type ClientExit, createClientExit } from './exit.ts'
import { FocusReporter } from './focusReporter.ts'
import { createWindowFramePorts, type WindowFramePorts } from './framePorts.ts'
import { createGuiHost, type GuiHost } from './guiHost.ts'
import { InterfaceDesktop } from './interfaceDesktop.ts'
import { LaunchTimeline } from './launchTimeline.ts'
import { isAppUrl, parseAppUrl } from './links/appUrl.ts'
import { isProviderImportUrl, parseProviderImportUrl } from './links/providerImportUrl.ts'
import { registerAppUrlScheme } from './links/registerScheme.ts'
import { OwnerLauncher } from './ownerLauncher.ts'
import { OwnerLink } from './ownerLink.ts'
import { registerAppRestart } from './restartRequest.ts'
import { type AppUpdates, startAppUpdates } from './updates/appUpdates.ts'

export interface InterfaceClientOptions extends GuiClientOptions {
  locale: string
  /** Aborts when the person quits before the start has ended. */
  startup: AbortSignal
  appDir: string
}

/** Relays between the main window and the owner, and keeps both in step. */
export class InterfaceClient {
  readonly #options: InterfaceClientOptions
  readonly #link: OwnerLink
  readonly #launcher: OwnerLauncher
  readonly #focus: FocusReporter
  readonly #business: GuiBusiness
  readonly #frames: WindowFramePorts
  readonly #host: GuiHost
  readonly #desktop: InterfaceDesktop
  readonly #exit: ClientExit
  readonly #timeline = new LaunchTimeline()
  readonly #wake = createStartupWake()
  readonly #owned = new Disposables()
  readonly #state: ClientState = {
    status: 'starting',
    attached: false,
    initialized: false,
    quitting: false,
    explicitStop: false,
    relaunchAfterExit: false,
  }
  #updates: AppUpdates | undefined
  #startupFailure: string | undefined
  #hasOffer = false
  /** The attach has ended, one way or the other: from now on a quit goes through the exit. */
  started = false

  constructor(options: InterfaceClientOptions) {
    const { shell, dataDir, version, logger, early } = options
    const { window, saved } = early
    this.#options = options
    this.#link = new OwnerLink(dataDir, version)
    this.#launcher = new OwnerLauncher(options, this.#timeline)
    this.#focus = new FocusReporter(this.#link, early.foreground, logger)
    this.#host = createGuiHost({
      shell,
      window,
      send: this.#link.send,
      takeSkillDrop: early.takeSkillDrop,
      setUpdateProxy: (url) => this.#updates?.setProxy(url),
    })
    this.#business = createGuiBusiness({
      createChannel: () => shell.createChannel(),
      window,
      send: this.#link.send,
      status: () => (this.#state.initialized ? this.#state.status : 'starting'),
      ready: () => this.#tell({ type: 'ui-ready' }, 'GUI navigation unavailable'),
      failed: () => logger.warn('GUI business channel unavailable'),
    })
    this.#frames = createWindowFramePorts(() => shell.createChannel(), window)
    this.#desktop = new InterfaceDesktop({ ...options, saved, navigate: (target) => this.#navigate(target) })
    this.#exit = createClientExit({
      ...options,
      window,
      link: this.#link,
      state: this.#state,
      repair: (signal) => this.#repair(signal),
      release: () => this.#owned.dispose(),
      updatePending: () => this.#updates?.installPending ?? false,
    })
    if (PRODUCT_UPDATES) {
      const updates = startAppUpdates({
        ...options,
        window,
        feed: PRODUCT_UPDATES,
        env: options.originalEnv,
        shutdown: () => this.#exit.shutdownForUpdate(),
      })
      this.#updates = updates
      // Only then may a release that waits take its place.
      shell.app.onAboutToQuit(updates.dispose)
    }
    this.#link.onMessage((message) => this.#receive(message))
    this.#link.onLost(() => this.#lost())
  }

  async start(): Promise<void> {
    const { early, startup, logger } = this.#options
    this.#adoptWindow()
    try {
      await this.#launch()
      this.#state.attached = await attachOwner({
        link: this.#link,
        launch: (retiringPid) => this.#launch(retiringPid),
        window: early.window,
        wake: this.#wake,
        timeline: this.#timeline,
        signal: startup,
        failure: () => this.#startupFailure,
      })
      if (!this.#state.attached && !startup.aborted) {
        this.#timeline.log(logger, 'warn', 'gui_attach_timeout')
        throw new Error('background_not_ready')
      }
    } catch (error) {
      this.#state.quitting = true
      this.#owned.dispose()
      this.#link.close()
      throw error
    }
    this.started = true
    if (startup.aborted) return this.exit()
    this.#serve()
    try {
      await early.documentLoad
    } catch (error) {
      if (!this.#state.quitting) throw error
    }
  }

  exit(): void {
    this.#exit.request()
  }

  /** Everything is released and the owner told: nothing keeps the process. */
  get mayEnd(): boolean {
    return this.#exit.finished
  }

  #adoptWindow(): void {
    const { early, startup, logger } = this.#options
    const { window } = early
    const abort = (): void => {
      this.#state.quitting = true
      window.hide()
    }
    startup.addEventListener('abort', abort, { once: true })
    let connected = false
    this.#owned.add(
      () => startup.removeEventListener('abort', abort),
      () => this.#business.dispose(),
      () => this.#host.dispose(),
      () => this.#frames.dispose(),
      this.#frames.onAck((drawn) => {
        try {
          this.#link.send({ kind: 'browser-frame-ack', ...drawn })
        } catch {
          // The owner has gone, and its pictures with it.
        }
      }),
      window.on(RENDERER_READY_CHANNEL, (_value, sender) => {
        if (!sender.mainFrame || this.#state.quitting) return
        if (!connected) this.#timeline.log(logger, 'info', 'gui_renderer_connected')
        connected = true
        this.#business.ready()
      }),
      window.onNavigated(() => this.#business.reloading()),
    )
    early.adopt({ isQuitting: () => this.#state.quitting, onClose: () => this.#desktop.explainClosing(), language: () => this.#desktop.language })
  }

  async #launch(retiringPid?: number): Promise<void> {
    await this.#link.connect((hooks, signal) => this.#launcher.launch(hooks, signal, retiringPid), this.#options.startup)
    this.#timeline.connected()
  }

  #serve(): void {
    const { shell, early, logger, dataDir, dev, originalEnv } = this.#options
    const { window } = early
    this.#state.initialized = true
    this.#state.status = 'ready'
    this.#desktop.enableNavigation()
    this.#timeline.log(logger, 'info', 'gui_attached')
    const reopen = (): void => {
      if (this.#state.quitting) this.#state.relaunchAfterExit = true
      else this.#open()
    }
    this.#owned.add(
      this.#focus.watch(window, () => this.#state.quitting),
      serveBackgroundRequests({
        window,
        control: this.#link.control,
        inFront: () => early.foreground.isFocused() && !this.#state.quitting,
        restart: () => this.#restartBrain(),
        stopService: () => this.#quit({ stopOwner: true }),
      }),
      window.handle(EXPORT_LOGS_CHANNEL, async (_value, sender) => {
        if (!sender.mainFrame) return 'failed'
        const { exportLogs } = await import('./logExport/exportLogs.ts')
        return exportLogs({ shell, window, dataDir, snapshot: (signal) => this.#link.control({ type: 'diagnostics' }, signal) })
      }),
      registerAppRestart(window, logger, () => {
        if (this.#state.quitting) return
        this.#state.relaunchAfterExit = true
        this.#quit({ stopOwner: true })
      }),
    )
    // Still heard during the exit: the person wants the window back after it.
    shell.app.onSecondLaunch((argv) => {
      reopen()
      this.#follow(argv.find(isAppUrl))
      this.#offerProvider(argv)
    })
    shell.app.onOpenUrl((url) => {
      if (isAppUrl(url) || isProviderImportUrl(url)) reopen()
      this.#follow(isAppUrl(url) ? url : undefined)
      this.#offerProvider([url])
    })
    this.#offerProvider(shell.app.argv)
    this.#owned.add(...[window.onHide, window.onNavigated].map((event) => event(() => this.#dropOffer())))
    void registerAppUrlScheme({ platform: process.platform, dev, env: originalEnv, executable: shell.app.executable, logger })
    shell.app.onActivate(reopen)
    this.#business.statusChanged()
  }

  #receive(message: BackgroundWire): void {
    switch (message.kind) {
      case 'business': return this.#business.receive(message.message)
      case 'gui': return this.#host.receive(message.message)
      case 'browser-frame': return this.#showFrame(message.message)
      case 'settings': return this.#desktop.applySettings(message.settings)
      case 'status': return this.#applyStatus(message.state)
      case 'open':
        this.#open()
        if (this.#business.available) this.#tell({ type: 'ui-ready' }, 'GUI navigation unavailable')
        return
      case 'quit':
        if (this.#state.initialized) this.#quit({ stopOwner: message.stop === true })
        else this.#wake.notify()
    }
  }

  #showFrame(value: unknown): void {
    const message = decodeFrameWire(value)
    if (message) this.#frames.send(message)
  }

  #applyStatus(value: unknown): void {
    const status = BackgroundStatusSchema.safeParse(value).data
    this.#wake.notify()
    if (!status) return
    if (status.reason && this.#startupFailure === undefined) {
      this.#startupFailure = status.reason
      if (this.#state.initialized && !this.#state.quitting) this.#desktop.explainNewerData()
    }
    // Until the repair has attached, the brain serves others but not this window.
    if (!this.#link.disconnected) this.#setStatus(status.state)
  }

  #setStatus(status: BackgroundStatus['state']): void {
    this.#state.status = status
    this.#business.statusChanged()
  }

  #lost(): void {
    this.#wake.notify()
    this.#frames.reset()
    this.#business.disconnected()
    this.#setStatus('stopped')
    if (!this.#state.initialized || this.#state.quitting) return
    this.#options.logger.warn({ module: 'gui', event: 'background_connection_lost' })
    // Only the exit ends it.
    this.#repair().catch(() => {})
  }

  #repair(deadline?: AbortSignal): Promise<void> {
    const waiting = (hopeful: boolean): void => {
      const status = hopeful ? 'starting' : 'failed'
      if (status === this.#state.status || this.#state.quitting) return
      if (!hopeful) this.#options.logger.warn('GUI reconnect unavailable')
      this.#setStatus(status)
    }
    const attached = async (signal: AbortSignal): Promise<void> => {
      this.#state.status = 'ready'
      await this.#focus.reattached(signal)
      if (!this.#state.quitting) this.#business.statusChanged()
    }
    return this.#link.repair({ waiting, attached }, deadline)
  }

  /** What a person asks for who sees that the brain has failed, whatever it was that failed. */
  async #restartBrain(): Promise<unknown> {
    try {
      return await this.#link.control({ type: 'restart-brain' })
    } catch (error) {
      // An owner that answers has not gone, even if it lets no window in.
      if (error instanceof RpcError || !this.#link.disconnected) throw error
    }
    this.#revive()
    return { status: 'requested' }
  }

  /** Starts an owner in place of the one that has gone, for which a repair only waits. */
  #revive(): void {
    this.#setStatus('starting')
    this.#link.tryNext((hooks, signal) => this.#launcher.launch(hooks, signal))
  }

  #quit({ stopOwner }: { stopOwner: boolean }): void {
    // An owner that stops tells everybody so, even the one that has asked for it.
    if (this.#state.quitting) return
    this.#state.explicitStop = stopOwner
    this.#options.shell.app.quit()
  }

  /** For what the owner may well miss. */
  #tell(control: BackgroundControl, failure: string): void {
    this.#link.control(control).catch(() => this.#options.logger.warn(failure))
  }

  /** Brings the window forward. Whoever asks for it wants what is behind it too. */
  #open(): void {
    const { window } = this.#options.early
    if (this.#state.quitting || window.destroyed) return
    if (window.minimized) window.restore()
    window.show()
    window.focus()
    if (this.#link.disconnected && this.#state.status === 'failed') this.#restartBrain().catch(() => {})
  }

  #follow(link: string | undefined): void {
    const target = link && parseAppUrl(link)
    if (target) this.#navigate(target)
    else if (link?.startsWith('veskbot://import')) this.#options.logger.warn('Invalid role import URL')
  }

  /** Another application's link to a model provider: the owner has the person decide on it. */
  #offerProvider(argv: readonly string[]): void {
    const link = argv.find(isProviderImportUrl)
    if (link === undefined || this.#state.quitting) return
    this.#hasOffer = true
    this.#tell({ type: 'provider-import', intent: parseProviderImportUrl(link) }, 'Provider import unavailable')
  }

  #dropOffer(): void {
    if (this.#hasOffer && !this.#state.quitting) this.#tell({ type: 'provider-import-dismiss' }, 'Provider import dismissal unavailable')
    this.#hasOffer = false
  }

  #navigate(target: ShellNavigation): void {
    if (!this.#state.initialized || this.#state.quitting) return
    this.#open()
    this.#tell({ type: 'navigate', target }, 'GUI menu navigation unavailable')
  }
}
