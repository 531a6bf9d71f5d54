import { useEffect, useRef } from 'react'

/** Brings the focus into the pane, also when it comes to show something else, and back to where it was when that goes. */
export function useFocusInside(shown?: string) {
  const root = useRef<HTMLElement>(null)
  useEffect(() => {
    const pane = root.current
    const before = document.activeElement
    pane?.querySelector('button')?.focus({ preventScroll: true })
    return () => {
      const { activeElement } = document
      const isFree = activeElement === document.body || pane?.contains(activeElement)
      if (isFree && before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
    }
  }, [shown])
  return root
}
