import { createContext } from 'react'

import { prefersReducedMotion } from './motion.ts'

/** Around rows of which there can be hundreds: the avatars in them keep their eyes open. */
export const StillAvatars = createContext(false)

const eyes = new Set<Element>()
const PAUSE_MS = 3000
let timer: ReturnType<typeof setTimeout> | undefined

/** As the "ref" of a pair of eyes it has them blink now and then. However many there are, one pair blinks at a time. */
export function keepBlinking(element: Element | null): (() => void) | undefined {
  if (!element) return undefined
  eyes.add(element)
  timer ??= setTimeout(blink, PAUSE_MS)
  return () => {
    eyes.delete(element)
    if (eyes.size > 0) return
    clearTimeout(timer)
    timer = undefined
  }
}

function blink(): void {
  timer = setTimeout(blink, PAUSE_MS)
  if (document.hidden || prefersReducedMotion()) return
  const chosen = [...eyes][Math.floor(Math.random() * eyes.size)]
  chosen?.animate({ transform: ['none', 'scaleY(0.1)', 'none'] }, 240)
}
