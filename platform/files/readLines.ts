import type { FileHandle } from 'node:fs/promises'

import { type TextFormat, textFormat } from './textFormat.ts'

const MAX_TEXT = 256 * 1024
const CHUNK = 64 * 1024

export interface Lines {
  readonly type: 'text' | 'binary'
  /** Of the whole file, in bytes. */
  readonly size: number
  readonly text: string
  /** How many lines to skip to go on, when there is more. */
  readonly next?: number
}

interface Options {
  readonly offset: number
  readonly limit: number
  readonly signal: AbortSignal
}

/** Some lines of a file, which may be of any length: no more of it is kept than is given back. Lines end with "\n" alone. */
export async function readLines(file: FileHandle, options: Options): Promise<Lines> {
  const { size } = await file.stat()
  const { text, next } = (await takeLines(textOf(file, options.signal), options)) ?? {}
  if (text === undefined) return { type: 'binary', size, text: '' }
  return { type: 'text', size, text: text.replaceAll('\r\n', '\n'), ...(next !== undefined && { next }) }
}

/** Nothing for a file that turns out to be no text. */
async function takeLines(chunks: AsyncIterable<string | undefined>, { offset, limit }: Options) {
  let text = ''
  let line = 0
  for await (const chunk of chunks) {
    if (chunk === undefined) return undefined
    for (let start = 0; start < chunk.length;) {
      if (line === offset + limit) return { text, next: line }
      const end = chunk.indexOf('\n', start) + 1 || chunk.length
      if (line >= offset) text += chunk.slice(start, end)
      if (text.length > MAX_TEXT) return cut(text, line)
      if (chunk[end - 1] === '\n') line++
      start = end
    }
  }
  return { text }
}

async function* textOf(file: FileHandle, signal: AbortSignal): AsyncGenerator<string | undefined> {
  const buffer = Buffer.allocUnsafe(CHUNK)
  let format: TextFormat | undefined
  let decoder: InstanceType<typeof TextDecoder> | undefined
  for (let position = 0; ;) {
    signal.throwIfAborted()
    const { bytesRead } = await file.read(buffer, 0, CHUNK, position)
    const bytes = buffer.subarray(0, bytesRead)
    position += bytesRead
    if (bytesRead === 0) {
      const rest = decoder?.decode()
      if (rest) yield rest
      return
    }
    format ??= textFormat(bytes, { isWhole: false })
    if (!format || (!format.encoding.startsWith('utf-16') && bytes.includes(0))) {
      yield undefined
      return
    }
    decoder ??= new TextDecoder(format.encoding)
    yield decoder.decode(bytes, { stream: true })
  }
}

/** Whole lines where there are any: the last one comes again with what follows. */
function cut(text: string, line: number): { text: string; next: number } {
  const end = text.lastIndexOf('\n', MAX_TEXT - 1) + 1
  return end > 0
    ? { text: text.slice(0, end), next: line }
    : { text: `${text.slice(0, MAX_TEXT)}\n[The rest of this line is left out.]`, next: line + 1 }
}
