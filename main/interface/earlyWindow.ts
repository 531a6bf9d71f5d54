import { join } from 'node:path'

import { type Language, resolveLanguage } from '#contract/text/language.ts'
import type { Shell, ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'
import type { Redactor } from '../log/redactor.ts'
import type { SavedDesktop } from './desktopState.ts'
import { type Foreground, trackWindowForeground } from './foreground.ts'
import { type MainWindow, serveWindow } from './mainWindow.ts'
import type { OpenedWindow } from './openWindow.ts'
import { sinceProcessMs } from './startupReports.ts'
import { createStartupSnapshotStore } from './startupSnapshotStore.ts'

export interface EarlyWindowOptions {
  shell: Shell
  dataDir: string
  opened: OpenedWindow
  logger: Logger
  redactor: Redactor
  /** Given where asking the system takes a while. */
  systemLocale?: Promise<string>
}

interface Hooks {
  isQuitting: () => boolean
  onClose: () => void
  language: () => Language
}

/** The main window as it stands before the interface client's code has loaded. */
export interface EarlyWindow extends MainWindow {
  window: ShellWindow
  foreground: Foreground
  saved: SavedDesktop
  /** Fails when the page can't be loaded. */
  documentLoad: Promise<void>
  /** The page's document has begun, or never will. */
  document: Promise<void>
  /** The page has what its first frame shows, or never will. */
  firstFrame: Promise<void>
  /** The client takes the window over. */
  adopt: (hooks: Hooks) => void
}

/** What the page asks for its first frame: the last snapshot, the locale and the labels. */
const FIRST_FRAME_ANSWERS = 3

export function createEarlyWindow({ shell, dataDir, opened, logger, redactor, systemLocale }: EarlyWindowOptions): EarlyWindow {
  const startedAt = performance.now()
  const created = sinceProcessMs()
  const document = Promise.withResolvers<void>()
  const firstFrame = Promise.withResolvers<void>()
  const adopted = Promise.withResolvers<void>()
  // Until the client decides, a request to quit is granted: the window must not stay open against it.
  let quitRequested = false
  const forgetQuits = shell.app.onQuitRequest(() => {
    quitRequested = true
  })
  let hooks: Hooks = {
    isQuitting: () => quitRequested,
    onClose: () => {},
    language: () => resolveLanguage('system', shell.app.preferredLanguages[0] ?? shell.app.locale),
  }
  let answers = 0

  const main = serveWindow({
    shell,
    opened,
    logger,
    isQuitting: () => hooks.isQuitting(),
    onClose: () => hooks.onClose(),
    language: () => hooks.language(),
    startupDisplay: {
      store: createStartupSnapshotStore(join(dataDir, 'gui-instance', 'gui-display'), logger, redactor),
      systemLocale: () => systemLocale ?? shell.app.preferredLanguages[0] ?? shell.app.locale,
      adopted: adopted.promise,
      served() {
        answers += 1
        if (answers === FIRST_FRAME_ANSWERS) firstFrame.resolve()
      },
    },
  })
  const giveUp = (): void => {
    document.resolve()
    firstFrame.resolve()
  }
  main.window.onNavigated(document.resolve)
  main.window.onClosed(giveUp)
  const documentLoad = main.window.load('index.html')
  documentLoad.catch(giveUp)
  const durationMs = Math.round(performance.now() - startedAt)
  logger.info({ module: 'startup', event: 'gui_window_created', sinceProcessMs: created, durationMs })
  return {
    ...main,
    foreground: trackWindowForeground(main.window),
    saved: opened.saved,
    documentLoad,
    document: document.promise,
    firstFrame: firstFrame.promise,
    adopt(client) {
      forgetQuits()
      hooks = client
      adopted.resolve()
    },
  }
}
