/*
 * Steps in only at the two ends of a dialog's tab stops; between them the browser moves the focus
 * itself. A key pressed in a dialog nested inside this one is left alone.
 */
import type { KeyboardEvent } from 'react'

import { tabStops } from '../tabStops.ts'

/** Lets Tab go round inside a dialog; it would leave the page otherwise. */
export function trapFocus(event: KeyboardEvent<HTMLDialogElement>): void {
  const dialog = event.currentTarget
  if (event.key !== 'Tab' || belongsToInner(event.target, dialog)) return
  const elements = tabStops(dialog)
  const first = elements[0]
  const last = elements.at(-1)
  const focused = document.activeElement
  if (!first || !last) {
    event.preventDefault()
    dialog.focus()
  } else if (event.shiftKey && (focused === first || focused === dialog)) {
    // The dialog itself can have the focus, ahead of its first stop, so going back from there
    // wraps too.
    event.preventDefault()
    last.focus()
  } else if (!event.shiftKey && focused === last) {
    event.preventDefault()
    first.focus()
  }
}

function belongsToInner(target: EventTarget, dialog: Element): boolean {
  const owner = target instanceof Element ? target.closest('dialog') : null
  return owner !== null && owner !== dialog
}
