import { flushSync } from 'react-dom'

/** Brings a row of a virtual list to the middle of its view, also one that was never drawn, and gives its place in the page. */
export function showRow(scroller: Element, key: string): Element | undefined {
  const row = scroller.querySelector(`[data-row="${CSS.escape(key)}"]`)
  if (!row) return undefined
  // Drawn first, it doesn't move any more when its neighbours get their heights.
  const nearing = new ContentVisibilityAutoStateChangeEvent('contentvisibilityautostatechange', { skipped: false })
  flushSync(() => row.parentElement?.dispatchEvent(nearing))
  row.scrollIntoView({ block: 'center' })
  return row
}
