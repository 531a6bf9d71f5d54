/*
 * Decides whether the island is visible and what it says. New items, settings and guard changes
 * are stored and then lead to `refresh`, which works out the whole view anew from that state and
 * either shows or hides the window. Presses come back from the window as keys and are resolved to
 * a target among the items shown at that moment.
 */
import type { UiNavigation } from '#contract/app/navigation.ts'
import type { IslandItem, IslandView } from '#contract/desktop/island.ts'
import { liveIslandSupport } from '#contract/desktop/liveIslandSupport.ts'
import type { LiveActivityItem } from '#contract/runtime/liveActivity.ts'
import type { Settings } from '#contract/settings/settings.ts'
import type { Language } from '#contract/text/language.ts'
import { createTranslator, type Translator } from '#contract/text/translator.ts'

import type { Logger } from '../../log/logger.ts'
import { statusText } from './statusText.ts'

export interface IslandWindow {
  show(title: string, view: IslandView): void
  hide(): void
  destroy(): void
}

type IslandSettings = Pick<Settings, 'liveIsland' | 'liveIslandContent' | 'liveIslandKinds'>

export interface LiveIslandOptions {
  platform: string
  env: NodeJS.ProcessEnv
  logger: Logger
  /** Whether the person looks at the application itself. */
  inForeground: () => boolean
  open: (target: UiNavigation) => void
  createWindow: (open: (key: string) => void) => IslandWindow
}

/** Tells at the top of the screen what the Bots do while the person works elsewhere. */
export class LiveIsland {
  readonly #options: LiveIslandOptions
  readonly #isSupported: boolean
  #window: IslandWindow | undefined
  /**
   * Items of all kinds, unfiltered, so that a change of settings can take effect without new
   * activity.
   */
  #items: readonly LiveActivityItem[] = []
  /**
   * Undefined until the first settings arrive; nothing is shown before that, whatever the
   * activity.
   */
  #chosen: { settings: IslandSettings; language: Language } | undefined
  #guarded = false
  #disposed = false

  constructor(options: LiveIslandOptions) {
    this.#options = options
    const support = liveIslandSupport(options.platform, options.env)
    this.#isSupported = support === 'supported'
    // Logged once here, since `refresh` returns silently on such a platform.
    if (!this.#isSupported) options.logger.info({ module: 'live-island', event: 'unsupported', support })
  }

  activity(items: readonly LiveActivityItem[]): void {
    this.#items = items
    this.refresh()
  }

  settings(settings: IslandSettings, language: Language): void {
    this.#chosen = { settings, language }
    this.refresh()
  }

  /** The bar that tells of Bots at work on the desktop takes the same place, and comes first. */
  guardVisible(visible: boolean): void {
    this.#guarded = visible
    this.refresh()
  }

  /** To be called when the person has come to the application, or has left it. */
  refresh(): void {
    if (this.#disposed || !this.#isSupported) return
    const [first, ...others] = this.#shown
    // With no window yet there is nothing to hide, and none is created for it. An existing one is
    // kept for the next work.
    if (!first || !this.#chosen || this.#guarded || this.#options.inForeground()) return this.#window?.hide()
    const { settings, language } = this.#chosen
    const t = createTranslator(language)
    const present = (item: LiveActivityItem): IslandItem => presentItem(item, language, t)
    // Created at the first view worth showing, then reused for every later one.
    this.#window ??= this.#options.createWindow((key) => this.#open(key))
    this.#window.show(t('liveIsland.windowTitle'), {
      mode: settings.liveIslandContent ?? 'full',
      labels: {
        previous: t('liveIsland.previous'),
        next: t('liveIsland.next'),
        working: t('liveIsland.working'),
        seconds: t('liveIsland.seconds'),
        minutes: t('liveIsland.minutes'),
        hours: t('liveIsland.hours'),
      },
      items: [present(first), ...others.map(present)],
    })
  }

  dispose(): void {
    // Set so that activity or settings arriving later can't create or show a window again.
    this.#disposed = true
    this.#window?.destroy()
  }

  get #shown(): readonly LiveActivityItem[] {
    const settings = this.#chosen?.settings
    if (!settings || settings.liveIsland === false) return []
    // Without a list every kind is shown; an empty list lets none through, which hides the island.
    return this.#items.filter(({ kind }) => settings.liveIslandKinds?.includes(kind) ?? true)
  }

  #open(key: string): void {
    // Searched among the shown items, so a press on one that has ended or been filtered out
    // meanwhile does nothing.
    const item = this.#shown.find((one) => one.key === key)
    if (item) this.#options.open(item.target)
  }
}

/**
 * `runner` is left out entirely when the item has no runner name. The start becomes milliseconds
 * since 1970, so `2026-01-01T00:00:00.000Z` gives 1767225600000.
 */
function presentItem(item: LiveActivityItem, language: Language, t: Translator): IslandItem {
  const { key, botName, runnerName, avatar, startedAt } = item
  return {
    key,
    name: botName,
    text: statusText(item, language, t),
    ...(runnerName !== undefined && { runner: t('liveIsland.onRunner', { name: runnerName }) }),
    open: t('liveIsland.open', { bot: botName }),
    avatar,
    startedAt: Date.parse(startedAt),
  }
}
