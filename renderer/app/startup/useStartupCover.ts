import { useEffect, useLayoutEffect, useState } from 'react'

import { useStartupDisplay } from '../../base/startup/display.ts'

const PATIENCE_MS = 3_000

export interface CoverFacts {
  connected: boolean
  /** All that the first screen shows is there. */
  settled: boolean
  failed: boolean
  /** The person has gone elsewhere. */
  leftChat: boolean
}

/** Whether the start-up screen still stands before the application. Once it is gone, it doesn't come back. */
export function useStartupCover({ connected, settled, failed, leftChat }: CoverFacts): boolean {
  const isDone = settled || failed || leftChat
  const [dismissed, dismiss] = useState(isDone)
  const [attached, attach] = useState(connected)
  if (isDone && !dismissed) dismiss(true)
  if (connected && !attached) attach(true)
  useEffect(() => {
    if (!attached || dismissed) return
    const timer = setTimeout(dismiss, PATIENCE_MS, true)
    return () => clearTimeout(timer)
  }, [attached, dismissed])

  const { setCover } = useStartupDisplay() ?? {}
  const covered = !dismissed && !isDone
  useLayoutEffect(() => setCover?.(covered ? (connected ? 'connected' : 'waiting') : 'over'), [covered, connected, setCover])
  return covered
}
