import type { ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'

const MAX_RELOADS = 3
const PERIOD_MS = 60_000
const DELAY_MS = 500

/** Brings a page back whose process has gone, unless it keeps going. Gives how to stop. */
export function reloadAfterCrash(window: Pick<ShellWindow, 'onPageGone' | 'reload'>, isQuitting: () => boolean, logger: Logger): () => void {
  let crashes: number[] = []
  let timer: NodeJS.Timeout | undefined
  const unsubscribe = window.onPageGone((reason) => {
    if (reason === 'clean-exit' || isQuitting()) return
    const now = Date.now()
    crashes = crashes.filter((time) => now - time <= PERIOD_MS)
    if (crashes.length >= MAX_RELOADS) {
      logger.error(`Renderer keeps crashing (${reason}); not reloading`)
      return
    }
    crashes.push(now)
    logger.warn(`Renderer gone (${reason}); reloading`)
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (!isQuitting()) window.reload()
    }, DELAY_MS)
  })
  return () => {
    unsubscribe()
    clearTimeout(timer)
  }
}
