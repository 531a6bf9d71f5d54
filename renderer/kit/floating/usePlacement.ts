import { useEffectEvent, useLayoutEffect } from 'react'

/** Cards keep this far from the edges of the window. */
export const EDGE = 8
/** And this far from what opened them. */
export const GAP = 6

export interface Size {
  width: number
  height: number
}

export type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom' | 'width' | 'height'>

/** In the window's pixels; what is missing is left to the card. */
export interface Placement {
  left: number
  top?: number
  bottom?: number
  width?: number
  maxHeight?: number
}

/**
 * Places a card before it is first painted, and anew whenever the window, a scroller or one of the two elements
 * changes. It writes to the card itself, so that no render has to keep up with scrolling.
 */
export function usePlacement(
  trigger: Element | null,
  card: HTMLElement | null,
  place: (trigger: Box, viewport: Size, card: Size) => Placement,
): void {
  const update = useEffectEvent((): void => {
    if (!trigger || !card) return
    const size = { width: card.offsetWidth, height: Math.max(card.offsetHeight, card.scrollHeight) }
    const viewport = { width: window.innerWidth, height: window.innerHeight }
    const { left, top, bottom, width, maxHeight } = place(trigger.getBoundingClientRect(), viewport, size)
    Object.assign(card.style, {
      left: pixels(left),
      // Its own rule holds it at the top of the window.
      top: bottom === undefined ? pixels(top) : 'auto',
      bottom: pixels(bottom),
      width: pixels(width),
      maxHeight: pixels(maxHeight),
    })
  })

  useLayoutEffect(() => {
    if (!trigger || !card) return
    update()
    const observer = new ResizeObserver(() => update())
    observer.observe(trigger)
    observer.observe(card)
    const move = (): void => update()
    window.addEventListener('scroll', move, true)
    window.addEventListener('resize', move)
    return () => {
      observer.disconnect()
      window.removeEventListener('scroll', move, true)
      window.removeEventListener('resize', move)
    }
  }, [trigger, card])
}

const pixels = (value: number | undefined): string => (value === undefined ? '' : `${value}px`)

/** The lower bound wins, so that what is too large still shows its beginning. */
export const clamp = (value: number, least: number, most: number): number => Math.max(least, Math.min(value, most))
