import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'

import { unlessMissing } from '#platform/base/systemError.ts'

const MAX_TEXT = 256 * 1024

export interface Lines {
  readonly type: 'text' | 'binary'
  /** Of the whole file, in bytes. */
  readonly size: number
  readonly text: string
  /** How many lines to skip to go on, when there is more. */
  readonly next?: number
}

/** Some lines of a file, which may be of any length: no more of it is kept than is given back. */
export async function readLines(file: string, { offset, limit, signal }: { offset: number; limit: number; signal: AbortSignal }): Promise<Lines> {
  const stats = await unlessMissing(stat(file))
  if (!stats) throw new Error('There is no such file.')
  // Reading from a device or a pipe might never end.
  if (!stats.isFile()) throw new Error('This is not a file.')
  const { size } = stats
  let text = ''
  let line = 0
  const chunks: AsyncIterable<string> = createReadStream(file, { encoding: 'utf8', signal })
  for await (const chunk of chunks) {
    if (chunk.includes('\0')) return { type: 'binary', size, text: '' }
    for (let start = 0; start < chunk.length;) {
      if (line === offset + limit) return { type: 'text', size, text, next: line }
      const end = chunk.indexOf('\n', start) + 1 || chunk.length
      if (line >= offset) text += chunk.slice(start, end)
      if (text.length > MAX_TEXT) return cut(text, size, line)
      if (chunk[end - 1] === '\n') line++
      start = end
    }
  }
  return { type: 'text', size, text }
}

/** Whole lines where there are any: the last one comes again with what follows. */
function cut(text: string, size: number, line: number): Lines {
  const end = text.lastIndexOf('\n', MAX_TEXT - 1) + 1
  return end > 0
    ? { type: 'text', size, text: text.slice(0, end), next: line }
    : { type: 'text', size, text: `${text.slice(0, MAX_TEXT)}\n[The rest of this line is left out.]`, next: line + 1 }
}
