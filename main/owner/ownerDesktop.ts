import { join } from 'node:path'

import type { UiNavigation } from '#contract/app/navigation.ts'
import type { TrayUpdate } from '#contract/routines/tray.ts'
import type { Settings } from '#contract/settings/settings.ts'
import { type Language, resolveLanguage } from '#contract/text/language.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import type { Shell } from '#platform/shell/api.ts'

import { notifyKeyringRestart, notifyLoginDefault } from '../host/tray/serviceNotices.ts'
import { Tray } from '../host/tray/tray.ts'
import { shouldShowOwnerTray } from '../host/tray/trayStatus.ts'
import type { Logger } from '../log/logger.ts'
import { spawnInterface } from './openInterface.ts'
import type { OwnerState } from './ownerState.ts'

export interface OwnerDesktopOptions {
  shell: Shell
  dataDir: string
  resourcesDir: string
  dev: boolean
  originalEnv: NodeJS.ProcessEnv
  logger: Logger
  state: OwnerState
  /** Aborts when the owner is asked to stop: then it opens no window any more. */
  signal: AbortSignal
  /** A window is about to need the brain. */
  wake: () => void
  /** Whether a window is attached now. */
  attached: () => boolean
  /** To all windows. */
  broadcast: (message: BackgroundWire) => void
  /** How many things wait for the person. */
  countInbox: (signal: AbortSignal) => Promise<number>
  quit: () => void
}

/** What a person sees of the owner itself: its icon, its notices, and the windows that it opens. */
export class OwnerDesktop {
  readonly #options: OwnerDesktopOptions
  settings: Settings | undefined
  #routines: TrayUpdate | null = null
  #shown: { tray: Tray; language: Language } | undefined
  #navigation: UiNavigation | undefined
  #activeRuns = 0
  #keyringNotice = false
  #toldOfKeyring = false
  #closed = false

  constructor(options: OwnerDesktopOptions) {
    this.#options = options
  }

  /** Brings a window forward, or starts one. */
  open(): void {
    const { signal, wake, attached, broadcast, logger } = this.#options
    if (signal.aborted) return
    wake()
    if (attached()) broadcast({ kind: 'open' })
    else spawnInterface({ ...this.#options, failed: () => logger.warn('GUI launch unavailable') })
  }

  /** Opens a window at a place. Of several the last one counts. */
  navigate(target: UiNavigation): void {
    this.#navigation = target
    this.open()
  }

  /** The place that the window which is ready now has to show; given once. */
  takeNavigation(): UiNavigation | undefined {
    const target = this.#navigation
    this.#navigation = undefined
    return target
  }

  applySettings(settings: Settings): void {
    this.settings = settings
    this.#options.shell.theme.source = settings.theme
    this.refresh()
  }

  updateRoutines(routines: TrayUpdate | null): void {
    this.#routines = routines
    this.#shown?.tray.updateRoutines(routines)
  }

  updateActiveRuns(count: number): void {
    this.#activeRuns = count
    this.#shown?.tray.updateActiveRuns(count)
  }

  refreshInbox(): void {
    this.#shown?.tray.refreshInbox()
  }

  /** To be called when the owner's state has changed, or a window has come or gone. */
  refresh(): void {
    if (this.#closed) return
    const language = this.language
    const visible = shouldShowOwnerTray(this.#options.attached(), this.settings)
    if (!visible || this.#shown?.language !== language) this.#hide()
    if (!visible) return
    this.#shown ??= { tray: this.#createTray(language), language }
    this.#shown.tray.updateBackground(this.#options.state)
  }

  /** Saved keys can't be read before a restart, or can again. The person is told once, and the icon's menu goes on saying it. */
  noticeKeyring(raised: boolean): void {
    this.#keyringNotice = raised
    this.#shown?.tray.updateKeyringNotice(raised)
    if (raised && !this.#toldOfKeyring) this.#toldOfKeyring = notifyKeyringRestart(this.#options.shell.notifications, this.language)
  }

  notifyLoginDefault(): void {
    notifyLoginDefault(this.#options.shell.notifications, this.language)
  }

  dispose(): void {
    this.#closed = true
    this.#hide()
  }

  get language(): Language {
    return resolveLanguage(this.settings?.language ?? 'system', this.#options.shell.app.locale)
  }

  #hide(): void {
    this.#shown?.tray.destroy()
    this.#shown = undefined
  }

  #createTray(language: Language): Tray {
    const { shell, resourcesDir, state, attached, broadcast, countInbox, quit } = this.#options
    const tray = new Tray({
      shell,
      platform: process.platform,
      resourcesDir: join(resourcesDir, 'tray'),
      language,
      open: () => this.open(),
      show: (view) => this.navigate({ view }),
      inbox: { count: countInbox },
      closeWindow: {
        available: () => attached() && state.effectiveExitBehavior === 'continue',
        run: () => broadcast({ kind: 'quit' }),
      },
      // The windows stop the owner when they have ended.
      quitAll: () => (attached() ? broadcast({ kind: 'quit', stop: true }) : quit()),
    })
    tray.updateRoutines(this.#routines)
    tray.updateKeyringNotice(this.#keyringNotice)
    tray.updateActiveRuns(this.#activeRuns)
    return tray
  }
}
