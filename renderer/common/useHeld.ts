import { type FocusEvent, type RefObject, useRef, useState } from 'react'

export interface Held<Element extends HTMLElement> {
  /** Somebody points at the element or works in it, so nothing in it may move. */
  isHeld: boolean
  /** For the element itself. */
  holder: {
    ref: RefObject<Element | null>
    onPointerEnter: () => void
    onPointerLeave: () => void
    onFocus: () => void
    onBlur: (event: FocusEvent<Element>) => void
  }
}

export function useHeld<Element extends HTMLElement>(): Held<Element> {
  const ref = useRef<Element>(null)
  const [isHeld, setHeld] = useState(false)
  return {
    isHeld,
    holder: {
      ref,
      onPointerEnter: () => setHeld(true),
      // A button that was only pressed still has the focus, and nobody works with it any longer.
      onPointerLeave: () => setHeld(ref.current?.querySelector(':focus-visible') != null),
      onFocus: () => setHeld(true),
      onBlur: ({ currentTarget, relatedTarget }) => setHeld(currentTarget.contains(relatedTarget) || currentTarget.matches(':hover')),
    },
  }
}
