import { type FocusEvent, useLayoutEffect, useRef } from 'react'

/** A pressed button may go with what it was for; whoever works by keyboard then stays in the frame around it. */
export function useKeptFocus<Frame extends HTMLElement>() {
  const ref = useRef<Frame>(null)
  const last = useRef<Element>(null)
  useLayoutEffect(() => {
    if (!last.current || last.current.isConnected) return
    last.current = null
    if (document.activeElement === document.body) ref.current?.focus({ preventScroll: true })
  })
  return {
    ref,
    tabIndex: -1,
    onFocus: ({ target }: FocusEvent) => void (last.current = target),
    onBlur: ({ relatedTarget }: FocusEvent) => {
      if (relatedTarget) last.current = null
    },
  }
}
