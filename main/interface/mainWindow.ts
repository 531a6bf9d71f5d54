/*
 * Connects an opened window to the rest of the application: it answers the page's requests, shows
 * the window once it is ready, remembers its bounds and follows the theme. Most subscriptions are
 * collected in `owned` and end together when the window has closed. Closing by the person merely
 * hides the window, so these handlers go on serving the same page; while the application quits,
 * the close goes through. `isQuitting` is asked anew at each event, since the answer changes
 * during the window's life.
 */
import {
  FIRST_SCREEN_CHANNEL,
  SKILL_DROP_CHANNEL,
  STARTUP_SNAPSHOT_CHANNEL,
  STARTUP_TIMING_CHANNEL,
  SYSTEM_PROXY_CHANNEL,
} from '#contract/desktop/channels.ts'
import { SkillDropPathsSchema } from '#contract/host/skillDrop.ts'
import type { Language } from '#contract/text/language.ts'
import { Disposables } from '#platform/base/disposables.ts'
import type { Sender, Shell, ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import { reloadAfterCrash } from './crashReload.ts'
import { openExternalUrl } from './externalUrl.ts'
import type { OpenedWindow } from './openWindow.ts'
import { SkillDrops } from './skillDrops.ts'
import { createStartupDisplay, type StartupDisplayOptions } from './startupDisplay.ts'
import { sinceProcessMs, StartupReports } from './startupReports.ts'
import { parseSystemProxy } from './systemProxy.ts'
import { windowColors } from './windowColors.ts'

export interface MainWindowOptions {
  shell: Shell
  opened: OpenedWindow
  logger: Logger
  isQuitting: () => boolean
  /** The person closed the window while the application goes on. */
  onClose: () => void
  language: () => Language
  startupDisplay: Omit<StartupDisplayOptions, 'logger'>
}

export interface MainWindow {
  window: ShellWindow
  /** The paths of a drop on the page, once. */
  takeSkillDrop: (dropId: string) => string[] | null
}

/**
 * Moving or resizing brings many events in a row, and the bounds are saved once they have paused
 * for this long.
 */
const BOUNDS_DELAY_MS = 200
/** Any address that the models' traffic could have; only the rules for it are asked. */
const PROXIED_URL = 'https://api.openai.com/'

/** Lets the window live: its page gets answers, and its place is remembered. */
export function serveWindow(options: MainWindowOptions): MainWindow {
  const { shell, logger, isQuitting } = options
  const { window, overlay, saved } = options.opened
  const owned = new Disposables()
  const drops = new SkillDrops()
  const reports = new StartupReports(logger)
  const display = createStartupDisplay({ ...options.startupDisplay, logger })

  // Messages from frames inside the page get null and do not reach the handler; `on` below drops
  // them in the same way.
  const handle = (channel: string, handler: (value: unknown) => unknown): void =>
    owned.add(window.handle(channel, (value: unknown, sender: Sender) => (sender.mainFrame ? handler(value) : null)))
  const on = (channel: string, listener: (value: unknown) => void): void =>
    owned.add(window.on(channel, (value: unknown, sender: Sender) => {
      if (sender.mainFrame) listener(value)
    }))

  handle(STARTUP_SNAPSHOT_CHANNEL, (request) => (isQuitting() ? null : display(request)))
  // A failed lookup is answered with null, so the page's request does not reject.
  handle(SYSTEM_PROXY_CHANNEL, async () => {
    try {
      return parseSystemProxy(await window.resolveProxy(PROXIED_URL))
    } catch {
      logger.warn('System proxy lookup failed')
      return null
    }
  })
  handle(SKILL_DROP_CHANNEL, (value) => {
    const paths = SkillDropPathsSchema.safeParse(value).data
    // The answer for accepted paths comes from `drops.add`; `takeSkillDrop` later fetches them by
    // the id of the drop. Malformed paths, or a drop while quitting, give null.
    return paths && !isQuitting() ? drops.add(paths) : null
  })
  on(STARTUP_TIMING_CHANNEL, (value) => reports.timing(value))
  on(FIRST_SCREEN_CHANNEL, () => {
    if (!isQuitting()) reports.firstScreen()
  })

  // The subscription ends at its first event, so a later one cannot bring back a window that the
  // person has hidden.
  const stopShowing = window.onReadyToShow(() => {
    stopShowing()
    if (isQuitting()) return
    window.show()
    logger.info({ module: 'startup', event: 'gui_window_shown', sinceProcessMs: sinceProcessMs() })
  })

  let boundsTimer: NodeJS.Timeout | undefined
  const saveBounds = (): void => {
    saved.state.bounds = window.normalBounds
    saved.save()
  }
  const boundsChanged = (): void => {
    clearTimeout(boundsTimer)
    boundsTimer = setTimeout(saveBounds, BOUNDS_DELAY_MS)
  }
  owned.add(
    window.onMove(boundsChanged),
    window.onResize(boundsChanged),
    () => clearTimeout(boundsTimer),
    window.onClose((request) => {
      // The pending save is replaced by one at once, because the window may be gone before the
      // delay has passed. This happens before the question about quitting, so both ways of closing
      // keep the last bounds.
      clearTimeout(boundsTimer)
      saveBounds()
      if (isQuitting()) return
      // Without this the window would be destroyed, and `onClosed` would dispose of everything set
      // up here.
      request.cancel()
      window.hide()
      options.onClose()
    }),
    window.onLink((url) => {
      // Refused or failed, the link stays what the page shows of it, and the log tells.
      openExternalUrl(url, (address) => shell.opener.openUrl(address), logger).catch(() => {})
    }),
    shell.theme.onChange(() => {
      const { background, ...strip } = windowColors(shell.theme.dark)
      window.setBackgroundColor(background)
      // The strip exists just where the window was opened with an overlay; elsewhere the system
      // paints its own title bar.
      if (overlay) setTitleOverlay(window, strip, logger)
    }),
    reloadAfterCrash({
      window,
      isQuitting,
      logger,
      // The module for the question is loaded when it is first needed, which keeps it out of a
      // normal start.
      tryAgain: async () => (await import('./crashQuestion.ts')).askAfterCrashes(shell, window, options.language()),
    }),
  )
  // Disposing also clears the bounds timer, so no save reads from a window that is gone.
  window.onClosed(() => {
    owned.dispose()
    drops.clear()
  })
  return { window, takeSkillDrop: (dropId) => drops.take(dropId) }
}

/**
 * A failed repaint of the strip is logged and goes no further, so a change of theme does not throw
 * into its event.
 */
function setTitleOverlay(window: ShellWindow, strip: { color: string; symbolColor: string }, logger: Logger): void {
  try {
    window.setTitleOverlay(strip)
  } catch {
    logger.warn('titleBarOverlay theme update unavailable')
  }
}
