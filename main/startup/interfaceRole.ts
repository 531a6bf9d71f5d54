import { sleep } from '#platform/base/wait.ts'

import { createEarlyWindow } from '../interface/earlyWindow.ts'
import type { OpenedWindow } from '../interface/openWindow.ts'
import type { OwnerPrelaunch } from './prelaunchOwner.ts'
import type { RoleOptions } from './startMain.ts'

const FIRST_FRAME_MS = 3000

/** Fills the opened window and runs the client behind it. Gives when the person last did something there. */
export async function startInterface(options: RoleOptions & { opened: OpenedWindow }): Promise<() => number> {
  const { shell, dataDir, version, dev, originalEnv, logger, timing, signal } = options
  // It ends when it is told to, and not with its window: after that, the owner or the person may still have to hear something.
  shell.app.onAllWindowsClosed(() => {})
  const early = createEarlyWindow(options)
  timing.mark('early_window')
  let lastInputAt = 0
  const onInput = (): void => {
    lastInputAt = performance.now()
  }
  early.window.onInput(onInput)
  early.window.onFocus(onInput)
  let prelaunch: OwnerPrelaunch | undefined
  try {
    // The client loads while the browser starts. The owner and its brain would take the processor from both, and with it
    // more from the first frame than they gain by being earlier.
    const [{ startGuiClient }, { prelaunchBackground }] = await Promise.all([
      import('../interface/client.ts'),
      import('./prelaunchOwner.ts'),
      Promise.race([early.document, sleep(FIRST_FRAME_MS, signal)]),
    ])
    signal.throwIfAborted()
    prelaunch = prelaunchBackground({ dataDir, version, dev, env: originalEnv })
    timing.mark('owner_prelaunch')
    await Promise.race([early.firstFrame, sleep(FIRST_FRAME_MS, signal)])
    timing.mark('first_frame_served')
    timing.report(logger, 'gui_setup')
    await startGuiClient({ ...options, prelaunch, early, systemLocale: Promise.resolve(shell.app.locale) })
  } catch (error) {
    prelaunch?.dispose()
    if (!early.window.destroyed) early.window.destroy()
    throw error
  }
  return () => lastInputAt
}
