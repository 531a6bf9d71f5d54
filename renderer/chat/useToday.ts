import { useSyncExternalStore } from 'react'

import { dayOf } from '../common/timeLabels.ts'

/** The current day, as `dayOf` names it: a window can stay open past midnight. */
export const useToday = (): string => useSyncExternalStore(everyMinute, () => dayOf(new Date()))

function everyMinute(listener: () => void): () => void {
  const timer = setInterval(listener, 60_000)
  return () => clearInterval(timer)
}
