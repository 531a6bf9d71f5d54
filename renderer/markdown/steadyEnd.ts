const fence = String.raw`^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)?(?:\x60{3,}|~{3,})`
const FENCES = new RegExp(fence, 'gm')
const FENCE = new RegExp(fence)
const DEFINITION = /^ {0,3}\[[^\]]*(?:\]:?[ \t]*)?$/
const MARKS = /^[ \t>]*(?:[-*+_=#~`|:]+|\d{1,3}[.)]?)?[ \t]*(?:\[[ xX]?\]?)?[ \t]*$/
const ROW = /^[ \t>]*\|/
const CODE = /`[^`]*`/g

/**
 * The text as far as it looks the same a moment later, while more of it comes: without marks that may still turn into a
 * rule, a heading or a table, and with what was begun in bold, as code or as a link brought to an end.
 */
export function steadyEnd(text: string): string {
  const start = text.lastIndexOf('\n') + 1
  const line = text.slice(start)
  const isInCode = (text.slice(0, start).match(FENCES)?.length ?? 0) % 2 === 1
  if (FENCE.test(line) || (isInCode && /^[ \t]*[`~]+$/.test(line))) return text.slice(0, start)
  if (isInCode) return text
  if (line === '' || ROW.test(line)) return text.slice(0, tableEnd(text, start))
  return text.slice(0, start) + (MARKS.test(line) || DEFINITION.test(line) ? '' : closed(line))
}

/** A table shows from its second row on, which makes it one, and grows by whole rows. */
function tableEnd(text: string, end: number): number {
  let start = end
  for (let rows = 0; rows < 2; rows += 1) {
    const previous = text.lastIndexOf('\n', start - 2) + 1
    if (start === 0 || !ROW.test(text.slice(previous, start))) return rows === 1 ? start : end
    start = previous
  }
  return end
}

function closed(line: string): string {
  const text = line.replace(/!?\[([^[\]]*)(?:\](?:\([^()\s]*)?)?$/, '$1')
  if (text.replaceAll(CODE, '').includes('`')) return text.endsWith('`') ? text.slice(0, -1) : `${text}\``
  if (!isBold(text)) return text
  const begun = text.replace(/\s*\**$/, '')
  return isBold(begun) ? `${begun}**` : begun
}

/** Whether the text ends in the middle of something bold. */
const isBold = (text: string): boolean => (text.replaceAll(CODE, '').match(/\*\*/g)?.length ?? 0) % 2 === 1
