import { useSyncExternalStore } from 'react'

import { dayOf } from './timeLabels.ts'

/** The current day, as `dayOf` names it: a window can stay open past midnight. */
export const useToday = (): string => useSyncExternalStore(everyMinute, () => dayOf(new Date()))

const listeners = new Set<() => void>()
let timer: ReturnType<typeof setInterval> | undefined

/** One timer for all: each message of a conversation follows the day. */
function everyMinute(listener: () => void): () => void {
  listeners.add(listener)
  timer ??= setInterval(() => listeners.forEach((tell) => tell()), 60_000)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}
