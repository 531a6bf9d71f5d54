/*
 * Shows a short text beside a control while the pointer rests on it or the keyboard focus is
 * there. The anchor state drives it all: once set, the card is rendered through a portal, and its
 * ref fills the card state, which opens the popover and lets usePlacement position it. Clearing
 * the anchor removes the card, the description and the Escape listener together.
 */
import { type ReactElement, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'

import { layerHost } from './layerHost.ts'
import styles from './Tooltip.module.css'
import { type Box, clamp, EDGE, GAP, type Placement, type Size, usePlacement } from './usePlacement.ts'

export interface TooltipProps {
  text: string
  /** One control, which needs no "title" then. */
  children: ReactElement
}

const REST_MS = 500

/** Explains a control in a few words to whoever rests the pointer on it or reaches it by keyboard. */
export function Tooltip({ text, children }: TooltipProps) {
  const id = useId()
  const [anchor, setAnchor] = useState<Element | null>(null)
  const [card, setCard] = useState<HTMLElement | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Has to stand before usePlacement: layout effects run in order, and a popover that isn't shown
  // yet has no size to measure.
  useLayoutEffect(() => {
    card?.togglePopover(true)
  }, [card])
  usePlacement(anchor, card, placeTooltip)

  // Clears the timer as well, or a pointer that left within the 500 ms would still bring up the
  // text.
  const hide = (): void => {
    clearTimeout(timer.current)
    setAnchor(null)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  useEffect(() => {
    // Its name says the same to whoever can't see it.
    if (!anchor || anchor.ariaLabel === text) return
    anchor.setAttribute('aria-describedby', id)
    return () => anchor.removeAttribute('aria-describedby')
  }, [anchor, id, text])
  useEffect(() => {
    if (!anchor) return
    const pressKey = (event: KeyboardEvent): void => {
      if (event.key === 'Escape') setAnchor(null)
    }
    // Listens while capturing, ahead of handlers further in. The event isn't stopped, so the same
    // Escape can go on to a dialog.
    document.addEventListener('keydown', pressKey, true)
    return () => document.removeEventListener('keydown', pressKey, true)
  }, [anchor])

  return (
    <span
      className={styles['anchor']}
      onPointerEnter={({ currentTarget, pointerType }) => {
        // The control becomes the anchor, not the span around it, so the text is placed by the
        // control's own box.
        if (pointerType !== 'touch') timer.current = setTimeout(() => setAnchor(currentTarget.firstElementChild), REST_MS)
      }}
      onPointerLeave={hide}
      onPointerDown={hide}
      onFocus={({ currentTarget, target }) => target.matches(':focus-visible') && setAnchor(currentTarget.firstElementChild)}
      onBlur={hide}
    >
      {children}
      {anchor &&
        createPortal(
          <span
            ref={setCard}
            id={id}
            role="tooltip"
            popover="manual"
            className={styles['tooltip']}
          >
            {text}
          </span>,
          layerHost(anchor),
        )}
    </span>
  )
}

/** Over the middle of its control, or under it at the window's upper edge. */
function placeTooltip(control: Box, viewport: Size, card: Size): Placement {
  // In a window 1000 wide, a control 30 wide at 960 and a card of 200 give 960 - 85 = 875, which
  // the clamp pulls back to 1000 - 200 - 8 = 792.
  const left = clamp(control.left + (control.width - card.width) / 2, EDGE, viewport.width - card.width - EDGE)
  const above = control.top - GAP - card.height
  return { left, top: above >= EDGE ? above : control.bottom + GAP }
}
