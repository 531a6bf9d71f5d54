import type { ShellWindow } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'

const MAX_RELOADS = 3
const PERIOD_MS = 60_000
const DELAY_MS = 500

export interface CrashReload {
  readonly window: Pick<ShellWindow, 'onPageGone' | 'reload' | 'show'>
  readonly isQuitting: () => boolean
  /** Whether the person wants one more try with a page that keeps going; else the application is about to quit. */
  readonly tryAgain: () => Promise<boolean>
  readonly logger: Logger
}

/** Brings a page back whose process has gone, and leaves it to the person when it keeps going. Gives how to stop. */
export function reloadAfterCrash({ window, isQuitting, tryAgain, logger }: CrashReload): () => void {
  let crashes: number[] = []
  let timer: NodeJS.Timeout | undefined
  let asking = false

  const ask = async (): Promise<void> => {
    asking = true
    const wanted = await tryAgain()
    asking = false
    if (!wanted || isQuitting()) return
    crashes = []
    window.reload()
    window.show()
  }
  const unsubscribe = window.onPageGone((reason) => {
    if (reason === 'clean-exit' || isQuitting() || asking) return
    const now = Date.now()
    crashes = crashes.filter((time) => now - time <= PERIOD_MS)
    if (crashes.length >= MAX_RELOADS) {
      logger.error(`Renderer keeps crashing (${reason}); not reloading`)
      void ask()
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
