export interface TextLimits {
  readonly maxBytes: number
  readonly maxLines: number
}

/** The beginning of a text that is too long, and what is missing of it. */
export interface Truncation extends TextLimits {
  readonly text: string
  readonly truncated: boolean
  readonly truncatedBy: 'lines' | 'bytes' | null
  readonly totalLines: number
  readonly totalBytes: number
  readonly outputLines: number
  readonly outputBytes: number
  readonly lastLinePartial: boolean
  readonly firstLineExceedsLimit: boolean
}

export const bytesOf = (text: string): number => Buffer.byteLength(text)
export const linesOf = (text: string): number => (text === '' ? 0 : text.split('\n').length)

/** Keeps whole lines from the beginning. Only of a first line that is too long by itself a part is kept: it may be all there is. */
export function truncateHead(text: string, { maxBytes, maxLines }: TextLimits): Truncation {
  const lines = text === '' ? [] : text.split('\n')
  const totalBytes = bytesOf(text)
  const whole = { maxBytes, maxLines, totalLines: lines.length, totalBytes }
  if (totalBytes <= maxBytes && lines.length <= maxLines) {
    return { ...whole, text, truncated: false, truncatedBy: null, outputLines: lines.length, outputBytes: totalBytes, lastLinePartial: false, firstLineExceedsLimit: false }
  }
  let count = 0
  let bytes = 0
  for (const line of lines.slice(0, maxLines)) {
    const size = bytesOf(line) + (count > 0 ? 1 : 0)
    if (bytes + size > maxBytes) break
    bytes += size
    count++
  }
  const [first = ''] = lines
  const firstLineExceedsLimit = bytesOf(first) > maxBytes
  const kept = firstLineExceedsLimit && maxLines > 0 ? truncateStringToBytes(first, maxBytes) : lines.slice(0, count).join('\n')
  return {
    ...whole, text: kept, truncated: true, truncatedBy: count === maxLines ? 'lines' : 'bytes', outputLines: linesOf(kept), outputBytes: bytesOf(kept),
    lastLinePartial: firstLineExceedsLimit && kept !== '', firstLineExceedsLimit,
  }
}

/** The longest beginning of a text, in whole characters, that has no more bytes. */
export function truncateStringToBytes(text: string, count: number): string {
  const bytes = Buffer.from(text)
  if (bytes.length <= count) return text
  let end = Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 0
  while (end > 0 && ((bytes[end] ?? 0) & 0xc0) === 0x80) end--
  return bytes.toString('utf8', 0, end)
}

export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  return bytes < 1024 * 1024 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`
}
