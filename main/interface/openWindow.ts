import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { TITLE_OVERLAY_ARG } from '#contract/desktop/channels.ts'
import { liveIslandSupport } from '#contract/desktop/liveIslandSupport.ts'
import type { Shell, ShellWindow, WindowOptions } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import { desktopState, MIN_HEIGHT, MIN_WIDTH, type SavedDesktop } from './desktopState.ts'
import { windowColors } from './windowColors.ts'

export interface OpenWindowOptions {
  shell: Shell
  dataDir: string
  /** The folder of the processes' code; bridges and pages lie beside it. */
  outputDir: string
  logger: Logger
}

/** The main window without a page yet. */
export interface OpenedWindow {
  window: ShellWindow
  /** The system draws the window's controls over the page. */
  overlay: boolean
  saved: SavedDesktop
}

const TITLE_STRIP_HEIGHT = 32

/**
 * Opens the main window where it was. Everything else loads while its browser starts, so this file and what it imports stay
 * small: no schema belongs here.
 */
export function openWindow({ shell, dataDir, outputDir, logger }: OpenWindowOptions): OpenedWindow {
  const saved = desktopState(dataDir, shell.screen.workAreas(), logger)
  const { background, ...strip } = windowColors(shell.theme.dark)
  const bridge = readBridge(join(outputDir, '..', 'bridges'))
  const base: WindowOptions = {
    ...saved.state.bounds,
    title: shell.app.name,
    minWidth: MIN_WIDTH,
    minHeight: MIN_HEIGHT,
    backgroundColor: background,
    bridge: { ...bridge, argv: [] },
    pages: join(outputDir, '..', 'renderer'),
  }
  if (process.platform === 'darwin') return { window: shell.createWindow(base), overlay: false, saved }
  try {
    const titleOverlay = { ...strip, height: TITLE_STRIP_HEIGHT }
    const window = shell.createWindow({ ...base, titleOverlay, bridge: { ...bridge, argv: [TITLE_OVERLAY_ARG] } })
    return { window, overlay: true, saved }
  } catch {
    // Nothing is wrong: most desktops keep the title bar to themselves.
    logger.info('titleBarOverlay unavailable, using system title bar')
    return { window: shell.createWindow(base), overlay: false, saved }
  }
}

function readBridge(folder: string): { page: string; privileged: string } {
  const script = (name: string): string => readFileSync(join(folder, `${name}.js`), 'utf8')
  const host = { platform: process.platform, liveIsland: liveIslandSupport(process.platform, process.env) }
  return { page: `(() => {${script('main-page')}\nbridge.install(${JSON.stringify(host)})})()`, privileged: script('main-privileged') }
}
