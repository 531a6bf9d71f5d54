/*
 * Finds out whether the caret is on the outermost visible line by laying the text out again in a
 * hidden element, since a textarea doesn't tell where its lines wrap.
 */
import type { HistoryDirection } from './inputHistory.ts'

/**
 * The styles that decide where lines break; one left out could make the copy wrap elsewhere.
 */
const COPIED = [
  'font', 'letterSpacing', 'wordSpacing', 'textIndent', 'textAlign', 'textTransform', 'direction', 'tabSize', 'padding', 'wordBreak', 'overflowWrap',
] as const

/** Whether the caret stands on the first or last line as the person sees them: a long one is broken into several. */
export function isAtEdge(field: HTMLTextAreaElement, direction: HistoryDirection): boolean {
  const { value, selectionStart } = field
  if (value === '') return true
  const mirror = document.createElement('div')
  const style = getComputedStyle(field)
  for (const property of COPIED) mirror.style[property] = style[property]
  Object.assign(mirror.style, { position: 'fixed', visibility: 'hidden', whiteSpace: 'pre-wrap', boxSizing: 'border-box', width: `${field.clientWidth}px` })
  document.body.append(mirror)
  const topOf = (at: number): number => {
    const marker = document.createElement('span')
    // The rest of the text follows the caret so that its word wraps as in the field. At the end, a
    // zero-width space fills the marker.
    marker.textContent = value.slice(at) || '\u200b'
    mirror.replaceChildren(value.slice(0, at), marker)
    return marker.offsetTop
  }
  const isAt = direction === 'up' ? topOf(selectionStart) <= topOf(0) : topOf(selectionStart) >= topOf(value.length)
  mirror.remove()
  return isAt
}
