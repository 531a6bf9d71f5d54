/*
 * Answers a restart request from the window's main frame and runs the given callback once, in a
 * later turn of the event loop.
 */
import { DesktopRestartRequestSchema } from '#contract/desktop/background.ts'
import { DESKTOP_RESTART_CHANNEL } from '#contract/desktop/channels.ts'
import type { ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'

/** Lets the page restart the whole application. Gives how to stop. */
export function registerAppRestart(window: ShellWindow, logger: Logger, restart: () => void): () => void {
  let scheduled: NodeJS.Immediate | undefined
  const stop = window.handle(DESKTOP_RESTART_CHANNEL, (value, sender) => {
    if (!sender.mainFrame || !DesktopRestartRequestSchema.safeParse(value).success) return { ok: false }
    // Never reset, so repeated requests get the same answer without a second restart.
    if (!scheduled) {
      logger.info({ module: 'app', event: 'restart_requested', actor: 'user' })
      // The answer reaches the page first.
      scheduled = setImmediate(restart)
    }
    return { ok: true, result: { status: 'requested' } }
  })
  return () => {
    stop()
    // Also calls off a restart that was granted but hasn't run; without one, clearing undefined
    // does nothing.
    clearImmediate(scheduled)
  }
}
