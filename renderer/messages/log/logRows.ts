/** One row of a log as it is drawn: a line, or a part of one that is too long for the window. */
export interface LogRow {
  start: number
  end: number
  /** Counted from 1. */
  line: number
}

/** Cuts a text into rows of at most so many characters; 0 leaves every line whole. */
export function logRows(text: string, columns: number): LogRow[] {
  const rows: LogRow[] = []
  let line = 1
  for (let start = 0; start < text.length; line += 1) {
    const found = text.indexOf('\n', start)
    const end = found === -1 ? text.length : found
    let from = start
    while (columns > 0 && end - from > columns / 2) {
      const next = rowEnd(text, from, end, columns)
      if (next === end) break
      rows.push({ start: from, end: next, line })
      from = next
    }
    rows.push({ start: from, end, line })
    start = end + 1
  }
  return rows
}

/** Chinese characters take the room of two. */
function rowEnd(text: string, from: number, end: number, columns: number): number {
  let used = 0
  for (let at = from; at < end; ) {
    const code = text.codePointAt(at) ?? 0
    used += code >= 0x1100 ? 2 : 1
    if (used > columns && at > from) return at
    at += code > 0xffff ? 2 : 1
  }
  return end
}

/** Where the words stand, whatever their letters' case. */
export function findInLog(text: string, query: string): number[] {
  const found: number[] = []
  if (!query) return found
  // Some letters change their length with their case; then only the same letters count.
  const lower = text.toLowerCase()
  const [searched, words] = lower.length === text.length ? [lower, query.toLowerCase()] : [text, query]
  for (let at = searched.indexOf(words); at !== -1; at = searched.indexOf(words, at + words.length)) found.push(at)
  return found
}

/** The last row that begins at or before a place in the text. */
export function rowAt(rows: readonly LogRow[], offset: number): number {
  let low = 0
  let high = rows.length - 1
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if ((rows[middle]?.start ?? 0) <= offset) low = middle
    else high = middle - 1
  }
  return low
}
