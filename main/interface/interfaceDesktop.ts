import type { ShellNavigation } from '#contract/app/navigation.ts'
import { SettingsSchema } from '#contract/settings/settings.ts'
import { type Language, resolveLanguage } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'
import type { Shell } from '#platform/shell/api.ts'

import { notifyBackground } from '../host/tray/serviceNotices.ts'
import type { Logger } from '../log/logger.ts'
import { installAppMenu } from './appMenu.ts'
import type { SavedDesktop } from './desktopState.ts'

export interface InterfaceDesktopOptions {
  shell: Shell
  saved: SavedDesktop
  logger: Logger
  dev: boolean
  locale: string
  navigate: (target: ShellNavigation) => void
}

/** What a person sees of the interface beside its page, in their language and colours. */
export class InterfaceDesktop {
  readonly #options: InterfaceDesktopOptions
  language: Language
  #navigationReady = false

  constructor(options: InterfaceDesktopOptions) {
    this.#options = options
    this.language = resolveLanguage('system', options.locale)
    this.#installMenu()
  }

  /** From now on there is a page that can show what the menu names. */
  enableNavigation(): void {
    this.#navigationReady = true
    this.#installMenu()
  }

  applySettings(value: unknown): void {
    const settings = SettingsSchema.safeParse(value).data
    if (!settings) return
    const { shell, saved, locale } = this.#options
    shell.theme.source = settings.theme
    this.language = resolveLanguage(settings.language, locale)
    this.#installMenu()
    saved.state.closeToTrayHintShown ||= settings.closeToTrayHintShown
    saved.state.openAtLogin = settings.openAtLogin
    saved.save()
  }

  /** Tells once that the application goes on without its window. */
  explainClosing(): void {
    const { shell, saved } = this.#options
    if (saved.state.closeToTrayHintShown || !notifyBackground(shell.notifications, this.language, process.platform)) return
    saved.state.closeToTrayHintShown = true
    saved.save()
  }

  explainNewerData(): void {
    const { shell, logger } = this.#options
    const t = createTranslator(this.language)
    shell.dialogs
      .message({ title: t('app.name'), message: t('startup.newerData'), kind: 'error', buttons: [t('common.close')], cancelId: 0 })
      .catch(() => logger.warn('Startup failure notice unavailable'))
  }

  #installMenu(): void {
    const { shell, dev, navigate } = this.#options
    installAppMenu(shell, { language: this.language, dev, navigationReady: this.#navigationReady, navigate })
  }
}
