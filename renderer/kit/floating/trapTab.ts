import type { KeyboardEvent } from 'react'

/** Lets Tab go round inside a card. */
export function trapTab(event: KeyboardEvent, root: Element): void {
  const stops = root.querySelectorAll<HTMLElement>('button:enabled:not([tabindex="-1"]), input:enabled')
  const first = stops[0]
  const last = stops[stops.length - 1]
  const [end, other] = event.shiftKey ? [first, last] : [last, first]
  if (!other || document.activeElement !== end) return
  event.preventDefault()
  other.focus()
}
