/*
 * Keeps the tray icon, its tooltip and its menu in step with what the application reports. The
 * update methods store a value and call refresh, which schedules one #build, and that derives the
 * whole menu from the stored fields. The inbox count is the one thing fetched here: at the start,
 * when the menu is about to show, and after refreshInbox. Clicks on the routine items go through
 * #act, which lets one request run at a time. After destroy, later calls schedule nothing and
 * leave the icon alone.
 */
import { join } from 'node:path'

import { INDEFINITE_PAUSE_UNTIL, type TrayUpdate } from '#contract/routines/tray.ts'
import type { Language } from '#contract/text/language.ts'
import { createTranslator, type Translator } from '#contract/text/translator.ts'
import { Disposables } from '#platform/base/disposables.ts'
import type { MenuItem, Shell, ShellTray } from '#platform/shell/api.ts'

import { isPaused, nextMorning, pauseLabel } from './pauseTime.ts'
import { backgroundPreferencesEditable, trayStatusLine, type TrayBackground } from './trayStatus.ts'

const REBUILD_DELAY_MS = 250
const COUNT_DELAY_MS = 500
const COUNT_TIMEOUT_MS = 5_000
const HOUR_MS = 3_600_000
/** Windows cuts longer ones off. */
const MAX_WINDOWS_TOOLTIP = 127

export interface TrayOptions {
  readonly shell: Pick<Shell, 'createTray' | 'theme'>
  readonly platform: NodeJS.Platform
  readonly resourcesDir: string
  readonly language: Language
  /** Brings the interface forward. */
  readonly open: () => void
  readonly show: (view: 'inbox' | 'new-chat') => void
  /** Closes the interface and leaves the service running. */
  readonly closeWindow?: { readonly available: () => boolean; readonly run: () => void }
  readonly quitAll: () => void
  readonly inbox?: { readonly count: (signal: AbortSignal) => Promise<number> }
  readonly routines?: {
    readonly pause: (until: string) => Promise<void>
    readonly resume: () => Promise<void>
    readonly failed: () => void
  }
}

/** The owner's icon with its menu. It only shows what it is told; changes are gathered into one rebuild of the menu. */
export class Tray {
  readonly #options: TrayOptions
  readonly #t: Translator
  readonly #icon: ShellTray
  readonly #disposables = new Disposables()
  #rebuildTimer: NodeJS.Timeout | undefined
  #countTimer: NodeJS.Timeout | undefined
  /**
   * Undefined until something is reported, which reads as starting in the status line.
   */
  #background: TrayBackground | undefined
  #routines: TrayUpdate | undefined
  #activeRuns = 0
  #keyringNotice = false
  #inboxCount = 0
  #counting: AbortController | undefined
  /**
   * Set when a count is asked for during another. Several such requests lead to one more count,
   * not one each.
   */
  #countAgain = false
  #busy = false

  constructor(options: TrayOptions) {
    this.#options = options
    this.#t = createTranslator(options.language)
    const { shell } = options
    this.#icon = shell.createTray()
    // Registered before the first build and count, so that destroy also ends what those start.
    this.#disposables.add(
      () => this.#icon.destroy(),
      () => this.#counting?.abort(),
      () => clearTimeout(this.#countTimer),
      () => clearTimeout(this.#rebuildTimer),
      shell.theme.onChange(() => this.#setImage()),
      this.#icon.onAboutToShow(() => void this.#count()),
    )
    this.#icon.setToolTip(this.#t('app.name'))
    this.#setImage()
    this.#build()
    void this.#count()
  }

  updateBackground(background: TrayBackground | undefined): void {
    this.#background = background
    this.refresh()
  }

  updateKeyringNotice(notice: boolean): void {
    if (notice === this.#keyringNotice) return
    this.#keyringNotice = notice
    this.refresh()
  }

  updateActiveRuns(count: number): void {
    if (count === this.#activeRuns) return
    this.#activeRuns = count
    this.refresh()
  }

  updateRoutines(update: TrayUpdate | null): void {
    // Without an update the menu has no routine item at all.
    this.#routines = update ?? undefined
    this.refresh()
  }

  refreshInbox(): void {
    if (this.#disposables.disposed) return
    // Each call starts the wait anew, unlike refresh. Calls at 0 and 400 ms lead to one count at
    // 900 ms.
    clearTimeout(this.#countTimer)
    this.#countTimer = setTimeout(() => void this.#count(), COUNT_DELAY_MS)
  }

  refresh(): void {
    if (this.#disposables.disposed) return
    // A pending timer is kept, so a steady stream of changes can't put the rebuild off. Changes at
    // 0 and 200 ms both show at 250 ms.
    this.#rebuildTimer ??= setTimeout(() => this.#build(), REBUILD_DELAY_MS)
  }

  destroy(): void {
    this.#disposables.dispose()
  }

  #setImage(): void {
    const { resourcesDir, platform, shell } = this.#options
    // The theme matters only on Linux and the like: Windows has one coloured image, and macOS one
    // image whatever the variant.
    const variant = platform === 'win32' ? 'color' : shell.theme.dark ? 'dark' : 'light'
    this.#icon.setImage(join(resourcesDir, platform === 'darwin' ? 'trayTemplate.png' : `tray-${variant}-32.png`))
  }

  #build(): void {
    // #act builds without waiting for the timer. Clearing it here avoids a second build, and
    // resetting it lets refresh schedule again.
    clearTimeout(this.#rebuildTimer)
    this.#rebuildTimer = undefined
    // An action that was running at destroy still ends in a build, which must not touch the
    // destroyed icon.
    if (this.#disposables.disposed) return
    const status = trayStatusLine(this.#background, this.#activeRuns, this.#t)
    this.#icon.setToolTip(this.#options.platform === 'win32' ? shortened(status) : status)
    this.#icon.setMenu(this.#menu(status))
  }

  #menu(status: string): MenuItem[] {
    const { open, show, closeWindow, quitAll } = this.#options
    const t = this.#t
    const items: MenuItem[] = [{ label: status, enabled: false }]
    if (this.#keyringNotice) items.push({ label: t('tray.keyringRestart'), enabled: false })
    if (this.#inboxCount > 0) items.push({ label: t('tray.waiting', { count: this.#inboxCount }), click: () => show('inbox') })
    items.push({ separator: true }, { label: t('tray.open'), click: open }, { label: t('tray.newChat'), click: () => show('new-chat') })
    const routines = this.#routineItem()
    if (routines) items.push({ separator: true }, routines)
    items.push({ separator: true })
    // Asked at each build, so the item comes and goes with the window's state as of the last
    // rebuild.
    if (closeWindow?.available()) items.push({ label: t('tray.closeWindow'), click: () => closeWindow.run() })
    items.push({ label: t('tray.quitAll'), click: quitAll })
    return items
  }

  #routineItem(): MenuItem | undefined {
    const { routines, language } = this.#options
    if (!routines || !this.#routines) return undefined
    const t = this.#t
    const now = new Date()
    const enabled = !this.#busy && this.#editable
    const { pausedUntil } = this.#routines
    if (isPaused(pausedUntil, now)) {
      return { label: pauseLabel(pausedUntil, now, language, t), enabled, click: () => void this.#act(null, () => routines.resume()) }
    }
    // The end is worked out on the click, not when the menu is built. A menu built at 9:00 and
    // clicked at 9:40 pauses for an hour until 10:40.
    const pause = (label: string, until: () => string): MenuItem => ({
      label,
      click: () => {
        const time = until()
        void this.#act(time, () => routines.pause(time))
      },
    })
    return {
      label: t('tray.routinesPause'),
      enabled,
      submenu: [
        pause(t('tray.routinesPauseHour'), () => new Date(Date.now() + HOUR_MS).toISOString()),
        pause(t('tray.routinesPauseMorning'), () => nextMorning(new Date()).toISOString()),
        pause(t('tray.routinesPauseIndefinite'), () => INDEFINITE_PAUSE_UNTIL),
      ],
    }
  }

  get #editable(): boolean {
    // With no state reported the items stay usable.
    return !this.#background || backgroundPreferencesEditable(this.#background)
  }

  async #act(pausedUntil: string | null, action: () => Promise<void>): Promise<void> {
    // Tested again here because a click can come from a menu built before the state changed.
    if (this.#busy || this.#disposables.disposed || !this.#editable) return
    this.#busy = true
    // Built at once rather than after the delay, so the item is disabled while the action runs.
    this.#build()
    try {
      await action()
      // Until the brain's next update says so itself.
      if (this.#routines) this.#routines = { ...this.#routines, pausedUntil }
    } catch {
      this.#options.routines?.failed()
    } finally {
      this.#busy = false
      this.#build()
    }
  }

  async #count(): Promise<void> {
    const { inbox } = this.#options
    if (!inbox || this.#disposables.disposed) return
    // One count at a time: a second request is only noted, and is made up for once the first has
    // ended.
    if (this.#counting) {
      this.#countAgain = true
      return
    }
    this.#counting = new AbortController()
    try {
      // Ends on destroy or after five seconds, so a count that heeds its signal can't block later
      // ones.
      const count = await inbox.count(AbortSignal.any([this.#counting.signal, AbortSignal.timeout(COUNT_TIMEOUT_MS)]))
      if (count !== this.#inboxCount) {
        this.#inboxCount = count
        this.refresh()
      }
    } catch {
      // The count last known stays.
    } finally {
      this.#counting = undefined
    }
    // Reached after a failure too, so a request noted during a failed count is still served.
    if (!this.#countAgain) return
    this.#countAgain = false
    await this.#count()
  }
}

/** Never cuts a character in half. */
function shortened(text: string): string {
  if (text.length <= MAX_WINDOWS_TOOLTIP) return text
  // Keeps 126 units and adds the ellipsis, 127 in all. If the cut leaves the first half of a
  // surrogate pair at the end, that is dropped too, giving 126.
  return `${text.slice(0, MAX_WINDOWS_TOOLTIP - 1).replace(/[\uD800-\uDBFF]$/, '')}…`
}
