import { open, stat } from 'node:fs/promises'

import { unlessMissing } from '#platform/base/systemError.ts'

import { commands as words } from '../../words/commands.ts'
import { KEPT_BEGINNING } from './commandLog.ts'

/** Readers can't ask for what lies beyond. */
const MAX_OFFSET = 5 * 1024 * 1024

export interface LogPart {
  readonly text: string
  /** In bytes; nothing at the end. */
  readonly nextOffset: number | null
  readonly totalBytes: number
  /** Something that was printed isn't there any more, or can't be reached. */
  readonly truncated: boolean
}

/** A part of several logs as if they were one. It ends with a line where it can, so that no secret is parted. */
export async function readLogPart(files: readonly string[], offset: number, limit: number): Promise<LogPart> {
  const sizes = await Promise.all(files.map(async (file) => (await unlessMissing(stat(file)))?.size ?? 0))
  const totalBytes = sizes.reduce((sum, size) => sum + size, 0)
  const shortened = await Promise.all(files.map((file, index) => wasShortened(file, sizes[index] ?? 0)))
  const truncated = totalBytes > MAX_OFFSET || shortened.includes(true)
  let start = 0
  for (const [index, file] of files.entries()) {
    const end = start + (sizes[index] ?? 0)
    if (offset < end) {
      const bytes = wholeLines(await read(file, offset - start, limit), offset + limit >= end)
      const next = offset + bytes.length
      return { text: bytes.toString(), nextOffset: next < totalBytes && next <= MAX_OFFSET ? next : null, totalBytes, truncated }
    }
    start = end
  }
  return { text: '', nextOffset: null, totalBytes, truncated }
}

/** The last characters of a log; nothing without one. */
export async function readLogEnd(file: string, characters: number): Promise<string | undefined> {
  const size = (await unlessMissing(stat(file)))?.size
  if (size === undefined) return undefined
  const from = Math.max(0, size - characters)
  const text = (await read(file, from, characters)).toString()
  return from === 0 ? text : text.slice(text.indexOf('\n') + 1)
}

async function wasShortened(file: string, size: number): Promise<boolean> {
  if (size <= KEPT_BEGINNING) return false
  const gap = Buffer.from(words.logGap)
  return gap.equals(await read(file, KEPT_BEGINNING, gap.length))
}

async function read(path: string, offset: number, length: number): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, offset)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

function wholeLines(bytes: Buffer, isEnd: boolean): Buffer {
  if (isEnd) return bytes
  const lineEnd = bytes.lastIndexOf('\n') + 1
  if (lineEnd > 0) return bytes.subarray(0, lineEnd)
  // At least no character is parted: the last one is left to the next part. Bytes that go on with one begin with the bits 10.
  let last = bytes.length - 1
  while (last > 0 && ((bytes[last] ?? 0) & 0xc0) === 0x80) last--
  return last > 0 ? bytes.subarray(0, last) : bytes
}
