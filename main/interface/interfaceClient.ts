import { RENDERER_READY_CHANNEL } from '#contract/desktop/channels.ts'
import { SettingsSchema } from '#contract/settings/settings.ts'
import { type Language, resolveLanguage } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { BackgroundStatusSchema } from '#contract/wire/status.ts'
import { Disposables } from '#platform/base/disposables.ts'

import { notifyBackground } from '../host/tray/serviceNotices.ts'
import { launchBackground } from '../startup/launchOwner.ts'
import { createStartupWake } from '../startup/startupWake.ts'
import { installAppMenu } from './appMenu.ts'
import { attachOwner } from './attachOwner.ts'
import { serveBackgroundRequests } from './backgroundRequests.ts'
import { createGuiBusiness, type GuiBusiness } from './business.ts'
import type { GuiClient, GuiClientOptions } from './client.ts'
import type { ClientState } from './clientState.ts'
import { type ClientExit, createClientExit } from './exit.ts'
import { FocusReporter } from './focusReporter.ts'
import { createGuiHost, type GuiHost } from './guiHost.ts'
import { LaunchTimeline } from './launchTimeline.ts'
import { OwnerLink } from './ownerLink.ts'
import { registerAppRestart } from './restartRequest.ts'

export interface InterfaceClientOptions extends GuiClientOptions {
  locale: string
  /** Aborts when the person quits before the start has ended. */
  startup: AbortSignal
  appDir: string
}

/** Relays between the main window and the owner, and keeps both in step. */
export class InterfaceClient implements GuiClient {
  readonly #options: InterfaceClientOptions
  readonly #link: OwnerLink
  readonly #focus: FocusReporter
  readonly #business: GuiBusiness
  readonly #host: GuiHost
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
  #prelaunch: GuiClientOptions['prelaunch']
  #language: Language
  #startupFailure: string | undefined
  /** The attach has ended, one way or the other: from now on a quit goes through the exit. */
  started = false

  constructor(options: InterfaceClientOptions) {
    const { shell, dataDir, version, logger, early, locale } = options
    const { window } = early
    this.#options = options
    this.#prelaunch = options.prelaunch
    this.#language = resolveLanguage('system', locale)
    this.#link = new OwnerLink(dataDir, version)
    this.#focus = new FocusReporter(this.#link, early.foreground, logger)
    this.#host = createGuiHost({ shell, window, send: this.#link.send, takeSkillDrop: early.takeSkillDrop })
    this.#business = createGuiBusiness({
      createChannel: () => shell.createChannel(),
      window,
      send: this.#link.send,
      status: () => (this.#state.initialized ? this.#state.status : 'starting'),
      ready: () => this.#tell({ type: 'ui-ready' }, 'GUI navigation unavailable'),
      failed: () => logger.warn('GUI business channel unavailable'),
    })
    this.#exit = createClientExit({
      ...options,
      window,
      link: this.#link,
      state: this.#state,
      repair: (signal) => this.#repair(signal),
      release: () => this.#owned.dispose(),
    })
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

  open(): void {
    const { window } = this.#options.early
    if (this.#state.quitting || window.destroyed) return
    if (window.minimized) window.restore()
    window.show()
    window.focus()
    if (this.#state.initialized && this.#link.disconnected) this.#repairSoon()
  }

  exit(): void {
    this.#exit.request()
  }

  /** Everything is released and the owner told: nothing keeps the process. */
  get mayEnd(): boolean {
    return this.#exit.finished
  }

  #adoptWindow(): void {
    const { shell, early, startup, logger } = this.#options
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
      window.on(RENDERER_READY_CHANNEL, (_value, sender) => {
        if (!sender.mainFrame || this.#state.quitting) return
        if (!connected) this.#timeline.log(logger, 'info', 'gui_renderer_connected')
        connected = true
        this.#business.ready()
      }),
      window.onNavigated(() => this.#business.reloading()),
    )
    this.#installMenu()
    early.adopt({
      isQuitting: () => this.#state.quitting,
      onClose: () => {
        const { saved } = early
        if (saved.state.closeToTrayHintShown || !notifyBackground(shell.notifications, this.#language, process.platform)) return
        saved.state.closeToTrayHintShown = true
        saved.save()
      },
    })
  }

  async #launch(retiringPid?: number): Promise<void> {
    const { dataDir, dataDirDisplayPath, version, dev, originalEnv, startup } = this.#options
    const prelaunch = this.#prelaunch
    this.#prelaunch = undefined
    await this.#link.connect(async (hooks) => {
      try {
        if (prelaunch) return await prelaunch.take({ ...hooks, progress: (event, at) => this.#timeline.progress(event, at) })
      } catch (error) {
        const lost = error instanceof Error && error.message === 'background_prelaunch_disconnected'
        if (!lost || startup.aborted) throw error
      }
      return await launchBackground({
        dataDir,
        ...(dataDirDisplayPath !== undefined && { dataDirDisplayPath }),
        version,
        dev,
        env: originalEnv,
        signal: startup,
        ...(retiringPid !== undefined && { retiringPid }),
        progress: (event) => this.#timeline.progress(event),
        ...hooks,
      })
    })
    this.#timeline.connected()
  }

  #serve(): void {
    const { shell, early, logger } = this.#options
    const { window } = early
    this.#state.initialized = true
    this.#state.status = 'ready'
    this.#installMenu()
    this.#timeline.log(logger, 'info', 'gui_attached')
    const reopen = (): void => {
      if (this.#state.quitting) this.#state.relaunchAfterExit = true
      else this.open()
    }
    this.#owned.add(
      this.#focus.watch(window, () => this.#state.quitting),
      serveBackgroundRequests({ window, control: this.#link.control, stopService: () => this.#quit({ stopOwner: true }) }),
      registerAppRestart(window, logger, () => {
        if (this.#state.quitting) return
        this.#state.relaunchAfterExit = true
        this.#quit({ stopOwner: true })
      }),
    )
    // Still heard during the exit: the person wants the window back after it.
    shell.app.onSecondLaunch(reopen)
    shell.app.onActivate(reopen)
    this.#business.statusChanged()
  }

  #receive(message: BackgroundWire): void {
    switch (message.kind) {
      case 'business': return this.#business.receive(message.message)
      case 'gui': return this.#host.receive(message.message)
      case 'settings': return this.#applySettings(message.settings)
      case 'status': return this.#applyStatus(message.state)
      case 'open':
        this.open()
        if (this.#business.available) this.#tell({ type: 'ui-ready' }, 'GUI navigation unavailable')
        return
      case 'quit':
        if (this.#state.initialized) this.#quit({ stopOwner: message.stop === true })
        else this.#wake.notify()
    }
  }
  #applySettings(value: unknown): void {
    const settings = SettingsSchema.safeParse(value).data
    if (!settings) return
    const { shell, early, locale } = this.#options
    const { state } = early.saved
    shell.theme.source = settings.theme
    this.#language = resolveLanguage(settings.language, locale)
    this.#installMenu()
    state.closeToTrayHintShown ||= settings.closeToTrayHintShown
    state.openAtLogin = settings.openAtLogin
    early.saved.save()
  }

  #applyStatus(value: unknown): void {
    const status = BackgroundStatusSchema.safeParse(value).data
    this.#wake.notify()
    if (!status) return
    this.#state.status = status.state
    if (status.reason && this.#startupFailure === undefined) {
      this.#startupFailure = status.reason
      if (this.#state.initialized && !this.#state.quitting) this.#showNewerData()
    }
    this.#business.statusChanged()
  }

  #showNewerData(): void {
    const { shell, logger } = this.#options
    const t = createTranslator(this.#language)
    shell.dialogs
      .message({ title: t('app.name'), message: t('startup.newerData'), kind: 'error', buttons: [t('common.close')], cancelId: 0 })
      .catch(() => logger.warn('Startup failure notice unavailable'))
  }

  #lost(): void {
    const { logger } = this.#options
    this.#wake.notify()
    this.#state.status = 'stopped'
    this.#business.disconnected()
    this.#business.statusChanged()
    if (!this.#state.initialized || this.#state.quitting) return
    logger.warn({ module: 'gui', event: 'background_connection_lost' })
    this.#repairSoon()
  }

  #repairSoon(): void {
    this.#repair().catch(() => this.#options.logger.warn('GUI reconnect unavailable'))
  }

  #repair(deadline?: AbortSignal): Promise<void> {
    return this.#link.repair(async (signal) => {
      this.#state.status = 'ready'
      await this.#focus.reattached(signal)
      if (!this.#state.quitting) this.#business.statusChanged()
    }, deadline)
  }

  #quit({ stopOwner }: { stopOwner: boolean }): void {
    this.#state.explicitStop ||= stopOwner
    this.#options.shell.app.quit()
  }

  /** For what the owner may well miss. */
  #tell(control: BackgroundControl, failure: string): void {
    this.#link.control(control).catch(() => this.#options.logger.warn(failure))
  }

  #installMenu(): void {
    const { shell, dev } = this.#options
    installAppMenu(shell, {
      language: this.#language,
      dev,
      navigationReady: this.#state.initialized,
      navigate: (target) => {
        if (!this.#state.initialized || this.#state.quitting) return
        this.open()
        this.#tell({ type: 'navigate', target }, 'GUI menu navigation unavailable')
      },
    })
  }
}
