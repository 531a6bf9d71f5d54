import type { KeyboardEvent } from 'react'

/** Escape closes a pane, unless it is for a dialog that was opened from there. */
export const leavesPane = ({ key, defaultPrevented, target }: KeyboardEvent): boolean =>
  key === 'Escape' && !defaultPrevented && !(target instanceof Element && target.closest('dialog'))
