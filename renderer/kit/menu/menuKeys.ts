import type { KeyboardEvent } from 'react'

import { entryOfKey } from './entryOfKey.ts'

/** Moves among the items of a menu; Tab leaves it. */
export function menuKeys(event: KeyboardEvent, close: () => void): void {
  if (event.key === 'Tab') return close()
  const item = entryOfKey(event, [...event.currentTarget.querySelectorAll<HTMLElement>('[role=menuitem]:enabled')])
  if (!item) return
  event.preventDefault()
  item.focus()
}
