import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'

import { clamp, EDGE } from '../floating/usePlacement.ts'

/**
 * Shows a menu at a point of the window, with the focus on its first item, until the person leaves it. The opener then has
 * the focus again, unless the person put it elsewhere.
 */
export function useMenuPopover(
  menu: RefObject<HTMLElement | null>,
  opener: HTMLElement | null,
  x: number,
  y: number,
  close: () => void,
): void {
  const dismiss = useEffectEvent(close)
  useLayoutEffect(() => {
    const element = menu.current
    if (!element) return
    let returnsFocus = true
    const isOutside = ({ target }: Event, ...places: (Element | null)[]): boolean =>
      target instanceof Node && !places.some((place) => place?.contains(target))
    const leave = (keepsFocus: boolean): void => {
      returnsFocus = keepsFocus
      dismiss()
    }

    element.showPopover()
    const place = (): void => {
      // As large as it will be when it has come up.
      Object.assign(element.style, {
        left: `${clamp(x, EDGE, window.innerWidth - element.offsetWidth - EDGE)}px`,
        top: `${clamp(y, EDGE, window.innerHeight - element.offsetHeight - EDGE)}px`,
      })
    }
    place()
    const sizes = new ResizeObserver(place)
    sizes.observe(element)
    element.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })

    const listeners = new AbortController()
    const options = { capture: true, signal: listeners.signal }
    document.addEventListener('pointerdown', (event) => isOutside(event, element, opener) && leave(false), options)
    document.addEventListener('focusin', (event) => isOutside(event, element) && leave(false), options)
    window.addEventListener('blur', ({ target }) => target === window && leave(false), options)
    const pressKey = (event: KeyboardEvent): void => {
      if (event.key !== 'Escape' || event.isComposing) return
      event.preventDefault()
      event.stopPropagation()
      leave(true)
    }
    document.addEventListener('keydown', pressKey, options)
    // Not "scroll": a reply that is being written scrolls by itself.
    for (const turn of ['wheel', 'touchmove']) {
      window.addEventListener(turn, (event) => isOutside(event, element) && leave(true), { ...options, passive: true })
    }
    return () => {
      sizes.disconnect()
      listeners.abort()
      element.hidePopover()
      if (returnsFocus && opener?.isConnected) opener.focus({ preventScroll: true })
    }
  }, [menu, opener, x, y])
}
