import { open, type FileHandle } from 'node:fs/promises'

import { unlessMissing } from '../base/systemError.ts'
import type { SessionEntry } from './session.ts'

export interface StoredSession {
  readonly entries: SessionEntry[]
  /** The last line has no end. */
  readonly isCutShort: boolean
}

/** What a session still needs of its file: nothing that its last summary stands for. Damaged lines are left out. */
export async function readSessionFile(path: string): Promise<StoredSession | undefined> {
  const file = await unlessMissing(open(path))
  if (!file) return undefined
  try {
    const entries: SessionEntry[] = []
    let firstKeptId: string | null | undefined
    let lastLine: string | undefined
    for await (const line of linesFromEnd(file)) {
      lastLine ??= line
      const entry = parseEntry(line)
      if (!entry) continue
      entries.push(entry)
      if (firstKeptId === undefined && entry.type === 'compaction') ({ firstKeptId } = entry)
      if (firstKeptId === null || entry.id === firstKeptId) break
    }
    return { entries: entries.reverse(), isCutShort: lastLine !== '' }
  } finally {
    await file.close()
  }
}

const CHUNK_BYTES = 256 * 1024
const NEWLINE = 10

/** The lines of a file, the last one first, which is empty when the file ends with a line break. */
async function* linesFromEnd(file: FileHandle): AsyncGenerator<string> {
  let { size: end } = await file.stat()
  /** What is read of a line whose beginning isn't. */
  let rest: Buffer[] = []
  while (end > 0) {
    const start = Math.max(0, end - CHUNK_BYTES)
    const { buffer, bytesRead } = await file.read(Buffer.alloc(end - start), 0, end - start, start)
    if (bytesRead < end - start) throw new Error('The file changed while it was read')
    let lineEnd = buffer.length
    for (let newline = buffer.lastIndexOf(NEWLINE); newline !== -1; newline = newline === 0 ? -1 : buffer.lastIndexOf(NEWLINE, newline - 1)) {
      yield Buffer.concat([buffer.subarray(newline + 1, lineEnd), ...rest]).toString()
      rest = []
      lineEnd = newline
    }
    rest.unshift(buffer.subarray(0, lineEnd))
    end = start
  }
  yield Buffer.concat(rest).toString()
}

const types: readonly unknown[] = ['message', 'note', 'compaction'] satisfies SessionEntry['type'][]

export function parseEntry(line: string): SessionEntry | undefined {
  if (!line) return undefined
  try {
    const entry: unknown = JSON.parse(line)
    // Only sessions write the file, so a line that is whole is an entry, unless a newer build knows more kinds of them.
    return entry !== null && typeof entry === 'object' && 'type' in entry && types.includes(entry.type) ? (entry as SessionEntry) : undefined
  } catch {
    return undefined
  }
}
