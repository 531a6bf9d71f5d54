/*
 * Puts the parts of one application together and gives them out as a single object. Ordinary
 * windows and message boxes share one Chromium and one host. When one of them is destroyed it
 * reports to that host, and the last to go closes Chromium and tells the app. Hidden windows and
 * overlays use profiles of their own and are not counted there. Paths under the data folder are
 * worked out in callbacks, so the folder can still be set after the shell was created.
 */
import { join } from 'node:path'

import type { Bounds, Shell } from './api.ts'
import { App, type AppOptions } from './app/app.ts'
import { forkChild } from './child/fork.ts'
import { Chromium } from './chromium/chromium.ts'
import { chooseFiles } from './desktop/fileDialogs.ts'
import { systemKeyRing } from './desktop/keyRing.ts'
import { showMessage } from './desktop/messageBox.ts'
import { createNotifications } from './desktop/notifications.ts'
import { createOpener } from './desktop/opener.ts'
import { createPower } from './desktop/power.ts'
import { createSecrets } from './desktop/secrets.ts'
import { Surroundings } from './desktop/surroundings.ts'
import { Theme } from './desktop/theme.ts'
import { createChannel } from './ports/port.ts'
import { createTray } from './tray/tray.ts'
import { HiddenWindows } from './window/hiddenWindows.ts'
import { createOverlay } from './window/overlay.ts'
import { Window, type WindowHost } from './window/window.ts'

export interface ShellOptions extends AppOptions {
  /** Windows are drawn but not shown. Without a display they always are. */
  headless?: boolean
}

export interface RunningShell extends Shell {
  /** Closes every window unasked and ends what stands behind them, for those who go on without the shell. */
  dispose(): Promise<void>
}

/** Starts nothing by itself: Chromium comes with the first window and goes with the last. */
export function createShell(options: ShellOptions): RunningShell {
  // Message boxes are in here too, so an open one keeps the application going as a window does.
  const windows = new Set<Window>()
  /** None of these keeps the application going. */
  const overlays = new Set<Window>()
  const headless = options.headless ?? lacksDisplay(process.env)
  const origin = `https://${options.name.toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')}.app`
  // The options come from a function because `app` is declared only below: reading it here at once
  // would throw.
  const chromium = new Chromium(() => ({ profile: join(app.dataFolder, 'chromium'), headless, origin }))
  // A separate folder, as two running Chromiums cannot use the same profile at once.
  const hidden = new HiddenWindows(origin, () => join(app.dataFolder, 'chromium-hidden'))
  const app = new App(options, {
    // True only if no window is left right after asking. One that cancels, or takes longer to go,
    // stays in the set and gives false.
    close() {
      for (const window of windows) window.close()
      return windows.size === 0
    },
    dispose() {
      for (const window of overlays) window.destroy()
      return Promise.all([chromium.close(), hidden.dispose()])
    },
  })
  const surroundings = new Surroundings(() => app.dataFolder)
  const theme = new Theme(surroundings)
  const host: WindowHost = {
    chromium,
    headless,
    origin,
    theme,
    surroundings,
    // Removal comes first, so that the count below is of the windows that remain. Closing Chromium
    // is not waited for.
    onDestroyed(window) {
      windows.delete(window)
      if (windows.size > 0) return
      void chromium.close()
      app.windowsClosed()
    },
  }
  // Until the work areas are known, a single area of 1280 by 800 stands in for them.
  const screen = { workAreas: (): readonly Bounds[] => surroundings.facts.workAreas ?? [{ x: 0, y: 0, width: 1280, height: 800 }] }
  const openBox: Parameters<typeof showMessage>[2] = (windowOptions, html) => {
    const { x, y, width, height } = screen.workAreas()[0] ?? { x: 0, y: 0, width: 0, height: 0 }
    // Centred across, with a third of the free height above: a box of 400 by 200 in an area of
    // 1280 by 800 lands at x 440, y 200.
    const middle = { x: Math.round(x + (width - windowOptions.width) / 2), y: Math.round(y + (height - windowOptions.height) / 3) }
    const window = new Window({ ...windowOptions, ...middle, pages: '' }, host, { html })
    windows.add(window)
    return window
  }
  return {
    app,
    theme,
    power: createPower(options.name),
    screen,
    dialogs: {
      // Without a display nobody could answer.
      message: (box) => (headless ? Promise.resolve(box.cancelId) : showMessage(box, theme.dark, openBox)),
      open: (dialog) => (headless ? Promise.resolve(undefined) : chooseFiles({ save: false, ...dialog })),
      // The chooser gives a list, of which saving needs just the first path; no list gives
      // undefined.
      save: async (dialog) => (headless ? undefined : (await chooseFiles({ save: true, ...dialog }))?.[0]),
    },
    opener: createOpener(),
    secrets: createSecrets(systemKeyRing(options.name, 'secrets')),
    notifications: createNotifications(options.name),
    createWindow(windowOptions) {
      const window = new Window(windowOptions, host)
      windows.add(window)
      return window
    },
    createHiddenWindow: (windowOptions) => hidden.create(windowOptions),
    async createOverlay(overlayOptions) {
      const overlay = await createOverlay(overlayOptions, {
        profile: join(app.dataFolder, 'chromium-overlay'),
        env: process.env,
        origin,
        theme,
        surroundings,
        onDestroyed: (window) => overlays.delete(window),
      })
      overlays.add(overlay.window)
      return overlay
    },
    // Windows are destroyed, not closed, so none can refuse. Destroying the last one already
    // closes Chromium through the host, so that close has to bear a second call; this one is here
    // to be waited for.
    async dispose() {
      for (const window of overlays) window.destroy()
      for (const window of windows) window.destroy()
      await Promise.all([chromium.close(), hidden.dispose()])
    },
    createTray: () => createTray(options.name),
    setMenu() {},
    createChannel,
    fork: forkChild,
  }
}

/**
 * Only Linux is asked. Either variable is enough for a display, and one that is set but empty
 * counts as missing.
 */
const lacksDisplay = (env: NodeJS.ProcessEnv): boolean =>
  process.platform === 'linux' && !env['DISPLAY'] && !env['WAYLAND_DISPLAY']
