import type { PointerEvent } from 'react'

/** Under the pointer, a text too long for its place can be read whole. */
export function nameWhenCut({ currentTarget }: PointerEvent<HTMLElement>): void {
  const { scrollWidth, clientWidth, textContent } = currentTarget
  currentTarget.title = scrollWidth > clientWidth ? textContent : ''
}
