import type { Shell, ShellWindow } from './api.ts'
import { App, type AppOptions } from './app/app.ts'
import { forkChild } from './child/fork.ts'
import { createPower } from './desktop/power.ts'
import { createTray } from './desktop/tray.ts'
import { createChannel } from './ports/port.ts'
import { Emitter } from '../base/event.ts'

export interface ShellOptions extends AppOptions {
  /** Windows are drawn but not shown. Without a display they always are. */
  headless?: boolean
}

/** Starts nothing by itself: Chromium comes with the first window. */
export function createShell(options: ShellOptions): Shell {
  const app = new App(options, { close: () => true, dispose: () => Promise.resolve() })
  return {
    app,
    theme: { dark: false, source: 'system', onChange: new Emitter<void>().event },
    power: createPower(),
    screen: { workAreas: () => [{ x: 0, y: 0, width: 1280, height: 800 }] },
    dialogs: {
      message: (box) => Promise.resolve(box.cancelId),
      open: () => Promise.resolve(undefined),
      save: () => Promise.resolve(undefined),
    },
    opener: {
      openUrl: () => Promise.reject(new Error('unsupported')),
      openPath: () => Promise.resolve('unsupported'),
      revealPath() {},
      trash: () => Promise.reject(new Error('unsupported')),
      applicationFor: () => undefined,
    },
    secrets: {
      isAvailable: () => Promise.resolve(false),
      encrypt: () => Promise.reject(new Error('secrets_unavailable')),
      decrypt: () => Promise.reject(new Error('secrets_unavailable')),
    },
    notifications: {
      supported: false,
      show() {
        throw new Error('unsupported')
      },
    },
    createWindow(): ShellWindow {
      throw new Error('unsupported')
    },
    createTray,
    setMenu() {},
    createChannel,
    fork: forkChild,
  }
}
