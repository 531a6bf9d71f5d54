import type { SyntheticEvent } from 'react'

/** Keeps Escape from closing a dialog at once, and tells whether it was meant for this dialog. */
export function takeCancel(event: SyntheticEvent<HTMLDialogElement>): boolean {
  // A file chooser inside tells of its cancelling by the same event.
  if (event.target !== event.currentTarget) return false
  event.preventDefault()
  event.stopPropagation()
  return true
}
