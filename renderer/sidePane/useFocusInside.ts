import { useEffect, useRef } from 'react'

/** Brings the focus into the pane, and back to where it was when the pane goes. */
export function useFocusInside() {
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
  }, [])
  return root
}
