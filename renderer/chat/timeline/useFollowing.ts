import { type RefObject, useCallback, useEffect, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { systemEventOf } from '#contract/chat/systemEvent.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'

export interface Following {
  /** The newest message is more than a screen away. */
  isAway: boolean
  /** How many messages came since the person left the end. */
  newCount: number
  onScroll: () => void
  jumpLatest: () => void
}

/**
 * Whether the person stands at the end of a conversation. The list stays there by itself, and where it is once somebody has
 * scrolled up; `scrollTop` counts from the end, downwards from zero.
 */
export function useFollowing(scroller: RefObject<HTMLElement | null>, messages: readonly Message[]): Following {
  const [isAway, setAway] = useState(false)
  const last = messages.at(-1)?.id
  /** The last message at the time when the person left the end. */
  const [left, setLeft] = useState<string>()

  const onScroll = useCallback(() => {
    const element = scroller.current
    if (!element) return
    const distance = -element.scrollTop
    setAway(distance > element.clientHeight)
    setLeft((now) => (distance <= 1 ? undefined : (now ?? last)))
  }, [scroller, last])

  // At once: an animated way there ends early when a row on it turns out higher than it was guessed.
  const jumpLatest = useCallback(() => scroller.current?.scrollTo(0, 0), [scroller])

  // Whoever sends something wants to see it and what comes back, also from further up. What only happened moves nobody.
  const newestOwn = messages.findLast((message) => message.role === 'user' && !message.routineTrigger && !systemEventOf(message))?.id
  useEffect(() => {
    scroller.current?.scrollTo(0, 0)
  }, [scroller, newestOwn])

  useEffect(() => {
    const pressKey = (event: KeyboardEvent): void => {
      const command = hostPlatform() === 'darwin' ? event.metaKey : event.ctrlKey
      const { target } = event
      const isWriting = target instanceof Element && target.closest('input, textarea, [contenteditable]')
      if (isWriting || event.defaultPrevented || !(event.key === 'End' || (event.key === 'ArrowDown' && command))) return
      event.preventDefault()
      jumpLatest()
    }
    window.addEventListener('keydown', pressKey)
    return () => window.removeEventListener('keydown', pressKey)
  }, [jumpLatest])

  const seen = left === undefined ? messages.length : messages.findIndex(({ id }) => id === left) + 1
  return { isAway, newCount: isAway ? messages.length - seen : 0, onScroll, jumpLatest }
}
