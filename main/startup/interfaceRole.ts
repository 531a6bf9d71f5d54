import { sleep } from '#platform/base/wait.ts'

import { createEarlyWindow } from '../interface/earlyWindow.ts'
import type { RoleOptions } from './startMain.ts'

const FIRST_FRAME_MS = 3000

/** Shows the window, then runs the client behind it. Gives when the person last did something there. */
export async function startInterface(options: RoleOptions): Promise<() => number> {
  const { shell, logger, timing, signal } = options
  const early = createEarlyWindow(options)
  timing.mark('early_window')
  let lastInputAt = 0
  const onInput = (): void => {
    lastInputAt = performance.now()
  }
  early.window.onInput(onInput)
  early.window.onFocus(onInput)
  // Loaded while the browser starts, when this process has nothing else to do.
  const loading = import('../interface/client.ts')
  try {
    const [{ startGuiClient }] = await Promise.all([loading, Promise.race([early.firstFrame, sleep(FIRST_FRAME_MS, signal)])])
    timing.mark('first_frame_served')
    timing.report(logger, 'gui_setup')
    await startGuiClient({ ...options, early, systemLocale: Promise.resolve(shell.app.locale) })
  } catch (error) {
    if (!early.window.destroyed) early.window.destroy()
    throw error
  }
  return () => lastInputAt
}
