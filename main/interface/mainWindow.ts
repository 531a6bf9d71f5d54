import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import {
  FIRST_SCREEN_CHANNEL,
  SKILL_DROP_CHANNEL,
  STARTUP_SNAPSHOT_CHANNEL,
  STARTUP_TIMING_CHANNEL,
  SYSTEM_PROXY_CHANNEL,
  TITLE_OVERLAY_ARG,
} from '#contract/desktop/channels.ts'
import { liveIslandSupport } from '#contract/desktop/liveIslandSupport.ts'
import { SkillDropPathsSchema } from '#contract/host/skillDrop.ts'
import { Disposables } from '#platform/base/disposables.ts'
import type { Sender, Shell, ShellWindow, WindowOptions } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import { reloadAfterCrash } from './crashReload.ts'
import { MIN_HEIGHT, MIN_WIDTH, type WindowBounds } from './desktopState.ts'
import { openExternalUrl } from './externalUrl.ts'
import { SkillDrops } from './skillDrops.ts'
import { createStartupDisplay, type StartupDisplayOptions } from './startupDisplay.ts'
import { sinceProcessMs, StartupReports } from './startupReports.ts'
import { parseSystemProxy } from './systemProxy.ts'
import { windowColors } from './windowColors.ts'

export interface MainWindowOptions {
  shell: Shell
  bounds: WindowBounds
  /** The folder of the processes' code; bridges and pages lie beside it. */
  outputDir: string
  logger: Logger
  isQuitting: () => boolean
  saveBounds: (bounds: WindowBounds) => void
  /** The person closed the window while the application goes on. */
  onClose: () => void
  startupDisplay: Omit<StartupDisplayOptions, 'logger'>
}

export interface MainWindow {
  window: ShellWindow
  /** The paths of a drop on the page, once. */
  takeSkillDrop: (dropId: string) => string[] | null
}

const TITLE_STRIP_HEIGHT = 32
const BOUNDS_DELAY_MS = 200
/** Any address that the models' traffic could have; only the rules for it are asked. */
const PROXIED_URL = 'https://api.openai.com/'

export function createWindow(options: MainWindowOptions): MainWindow {
  const { shell, logger, isQuitting } = options
  const { window, overlay } = openWindow(options)
  const owned = new Disposables()
  const drops = new SkillDrops()
  const reports = new StartupReports(logger)
  const display = createStartupDisplay({ ...options.startupDisplay, logger })

  const handle = (channel: string, handler: (value: unknown) => unknown): void =>
    owned.add(window.handle(channel, (value: unknown, sender: Sender) => (sender.mainFrame ? handler(value) : null)))
  const on = (channel: string, listener: (value: unknown) => void): void =>
    owned.add(window.on(channel, (value: unknown, sender: Sender) => {
      if (sender.mainFrame) listener(value)
    }))

  handle(STARTUP_SNAPSHOT_CHANNEL, (request) => (isQuitting() ? null : display(request)))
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
    return paths && !isQuitting() ? drops.add(paths) : null
  })
  on(STARTUP_TIMING_CHANNEL, (value) => reports.timing(value))
  on(FIRST_SCREEN_CHANNEL, () => {
    if (!isQuitting()) reports.firstScreen()
  })

  const stopShowing = window.onReadyToShow(() => {
    stopShowing()
    if (isQuitting()) return
    window.show()
    logger.info({ module: 'startup', event: 'gui_window_shown', sinceProcessMs: sinceProcessMs() })
  })

  let boundsTimer: NodeJS.Timeout | undefined
  const boundsChanged = (): void => {
    clearTimeout(boundsTimer)
    boundsTimer = setTimeout(() => options.saveBounds(window.normalBounds), BOUNDS_DELAY_MS)
  }
  owned.add(
    window.onMove(boundsChanged),
    window.onResize(boundsChanged),
    () => clearTimeout(boundsTimer),
    window.onClose((request) => {
      clearTimeout(boundsTimer)
      options.saveBounds(window.normalBounds)
      if (isQuitting()) return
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
      if (overlay) setTitleOverlay(window, strip, logger)
    }),
    reloadAfterCrash(window, isQuitting, logger),
  )
  window.onClosed(() => {
    owned.dispose()
    drops.clear()
  })
  return { window, takeSkillDrop: (dropId) => drops.take(dropId) }
}

function openWindow({ shell, bounds, outputDir, logger }: MainWindowOptions): { window: ShellWindow; overlay: boolean } {
  const { background, ...strip } = windowColors(shell.theme.dark)
  const bridge = readBridge(join(outputDir, '..', 'bridges'))
  const base: WindowOptions = {
    ...bounds,
    title: shell.app.name,
    minWidth: MIN_WIDTH,
    minHeight: MIN_HEIGHT,
    backgroundColor: background,
    bridge: { ...bridge, argv: [] },
    pages: join(outputDir, '..', 'renderer'),
  }
  if (process.platform === 'darwin') return { window: shell.createWindow(base), overlay: false }
  try {
    const titleOverlay = { ...strip, height: TITLE_STRIP_HEIGHT }
    return { window: shell.createWindow({ ...base, titleOverlay, bridge: { ...bridge, argv: [TITLE_OVERLAY_ARG] } }), overlay: true }
  } catch {
    // Nothing is wrong: most desktops keep the title bar to themselves.
    logger.info('titleBarOverlay unavailable, using system title bar')
    return { window: shell.createWindow(base), overlay: false }
  }
}

function readBridge(folder: string): { page: string; privileged: string } {
  const script = (name: string): string => readFileSync(join(folder, `${name}.js`), 'utf8')
  const host = { platform: process.platform, liveIsland: liveIslandSupport(process.platform, process.env) }
  return { page: `(() => {${script('main-page')}\nbridge.install(${JSON.stringify(host)})})()`, privileged: script('main-privileged') }
}

function setTitleOverlay(window: ShellWindow, strip: { color: string; symbolColor: string }, logger: Logger): void {
  try {
    window.setTitleOverlay(strip)
  } catch {
    logger.warn('titleBarOverlay theme update unavailable')
  }
}
