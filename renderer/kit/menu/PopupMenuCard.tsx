/*
 * Draws the card of a popup menu and handles its keys while it is open. Once FloatingCard hands
 * over its element, the card is placed, a first control gets the focus and a listener on the
 * document waits for Escape. Other keys go to the card's own handler, which gives Tab to trapTab
 * and the rest to entryOfKey. placeMenu works out a position that a caller can return from its
 * place function.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react'

import { FloatingCard } from '../floating/FloatingCard.tsx'
import { isInnermost } from '../floating/layerHost.ts'
import { trapTab } from '../floating/trapTab.ts'
import { type Box, type Placement, type Size, usePlacement } from '../floating/usePlacement.ts'
import styles from './PopupMenu.module.css'
import { entryOfKey } from './entryOfKey.ts'

export interface PopupMenuCardProps {
  id: string
  label: string
  button: HTMLElement
  place: (button: Box, viewport: Size) => Placement
  onLeave: () => void
  closesOnFocusOutside?: boolean
  onEscape: () => void
  children: ReactNode
}

export function PopupMenuCard({
  id,
  label,
  button,
  place,
  onLeave,
  closesOnFocusOutside = false,
  onEscape,
  children,
}: PopupMenuCardProps) {
  // State, so that the effect below runs when the element arrives.
  const [card, setCard] = useState<HTMLDivElement | null>(null)
  usePlacement(button, card, place)
  const escape = useEffectEvent(onEscape)

  useEffect(() => {
    if (!card) return
    // A control marked data-initial-focus wins; else it is the first enabled button or input in
    // the card.
    const first = card.querySelector<HTMLElement>('[data-initial-focus]:enabled') ?? card.querySelector<HTMLElement>('button:enabled, input:enabled')
    first?.focus({ preventScroll: true })
    // Before any other handler: a dialog around the menu would close as well.
    const pressKey = (event: globalThis.KeyboardEvent): void => {
      // An Escape during text composition belongs to the input method, and one pressed while
      // another layer lies on top belongs to that layer.
      if (event.key !== 'Escape' || event.isComposing || !isInnermost(card)) return
      // A field that is open inside the card is left first.
      if (event.target instanceof Element && event.target.closest('[data-keeps-escape]')) return
      event.preventDefault()
      event.stopImmediatePropagation()
      escape()
    }
    document.addEventListener('keydown', pressKey, true)
    return () => document.removeEventListener('keydown', pressKey, true)
  }, [card])

  const pressKey = (event: KeyboardEvent<HTMLDivElement>): void => {
    // What a dialog or a list inside the menu does with its keys is its own.
    if (!(event.target instanceof Element) || event.target.closest('[data-floating-card], dialog') !== event.currentTarget) return
    if (event.key === 'Tab') {
      event.stopPropagation()
      return trapTab(event, event.currentTarget)
    }
    // In an input, letters, arrows, Home and End are for editing.
    if (event.target instanceof HTMLInputElement) return
    const entry = entryOfKey(event, [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')])
    if (!entry) return
    event.preventDefault()
    entry.focus()
  }

  return (
    <FloatingCard
      id={id}
      role="dialog"
      aria-label={label}
      anchor={button}
      onCard={setCard}
      onLeave={onLeave}
      closesOnFocusOutside={closesOnFocusOutside}
      className={styles['card']}
      onKeyDown={pressKey}
    >
      {children}
    </FloatingCard>
  )
}

const WIDTH = 300
const MARGIN = 12
const GAP = 5
const LEAST_HEIGHT = 120

/**
 * With a button whose right edge is at 900 and bottom at 100, in a window of 1000 by 800, "below"
 * gives width 300, left 600, top 105 and maxHeight 520, which is 65% of the height as the room of
 * 684 is larger. "above" sets bottom instead of top, so the card grows upwards from the button.
 */
export function placeMenu(button: Box, placement: 'below' | 'above', viewport: Size): Placement {
  const width = Math.min(WIDTH, viewport.width - 2 * MARGIN)
  const room = (placement === 'above' ? button.top : viewport.height - button.bottom) - 16
  return {
    width,
    left: Math.max(MARGIN, Math.min(button.right - width, viewport.width - width - MARGIN)),
    maxHeight: Math.max(LEAST_HEIGHT, Math.min(viewport.height * 0.65, room)),
    ...(placement === 'above' ? { bottom: viewport.height - button.top + GAP } : { top: button.bottom + GAP }),
  }
}
