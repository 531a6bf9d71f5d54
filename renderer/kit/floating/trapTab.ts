/*
 * Sends Tab from the last stop to the first, and Shift+Tab the other way; elsewhere the browser
 * moves the focus.
 */
import type { KeyboardEvent } from 'react'

import { tabStops } from '../tabStops.ts'

/** Lets Tab go round inside a card. */
export function trapTab(event: KeyboardEvent, root: Element): void {
  const stops = tabStops(root)
  const first = stops[0]
  const last = stops.at(-1)
  const [end, other] = event.shiftKey ? [first, last] : [last, first]
  // Without any stops, other is undefined and Tab keeps its usual effect.
  if (!other || document.activeElement !== end) return
  event.preventDefault()
  other.focus()
}
