const SNIPPET_CHARS = 200
/** Kept before the match. */
const SNIPPET_LEAD = 40
/** Of the text only this much is cleaned, however long it is. */
const RAW_WINDOW = 600

/** The text around the first match, on one line; the beginning when the match cannot be placed. */
export function buildSnippet(content: string, query: string): string {
  const rawStart = Math.max(0, (find(content, query) ?? 0) - 2 * SNIPPET_LEAD)
  const raw = slice(content, rawStart, rawStart + RAW_WINDOW)
  const cutBefore = rawStart > 0
  const cutAfter = rawStart + RAW_WINDOW < content.length
  const clean = raw.replaceAll(/```[^\n]*/g, ' ').replaceAll(/\s+/g, ' ').trim()
  if (clean.length <= SNIPPET_CHARS) return withEllipses(clean, cutBefore, cutAfter)

  const end = Math.min(clean.length, Math.max(0, (find(clean, query) ?? 0) - SNIPPET_LEAD) + SNIPPET_CHARS)
  const start = Math.max(0, end - SNIPPET_CHARS)
  return withEllipses(slice(clean, start, end).trim(), cutBefore || start > 0, cutAfter || end < clean.length)
}

/** Where lower-casing changes a text's length, positions in it say nothing about the text itself. */
function find(text: string, query: string): number | undefined {
  const lower = text.toLowerCase()
  const position = lower.length === text.length ? lower.indexOf(query.toLowerCase()) : -1
  return position === -1 ? undefined : position
}

/** Leaves out half of a character of two halves at either end. */
const slice = (text: string, start: number, end: number): string =>
  text.slice(start, end).replace(/^[\uDC00-\uDFFF]/, '').replace(/[\uD800-\uDBFF]$/, '')

const withEllipses = (text: string, before: boolean, after: boolean): string => `${before ? '…' : ''}${text}${after ? '…' : ''}`
