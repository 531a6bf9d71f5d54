/*
 * Reads the daily logs of a folder into zip entries, each limited to its last 4 MiB. `collectLogs`
 * picks and checks the files and `readLogTail` reads them one after the other, so memory grows
 * with the tails and not with the full logs. The signal is checked between files and between
 * chunks.
 */
import { constants } from 'node:fs'
import { type FileHandle, open, readdir } from 'node:fs/promises'
import { join } from 'node:path'

import { unlessMissing } from '#platform/base/systemError.ts'
import type { ZipEntry } from '#platform/base/zip.ts'

export const LOG_TAIL_BYTES = 4 * 1024 * 1024
const DAYS = 14
const CHUNK_BYTES = 64 * 1024
const DAILY_LOG = /^\d{4}-\d{2}-\d{2}\.log$/
/**
 * In UTF-8 this byte is never part of a longer character, so a cut after it leaves characters
 * whole.
 */
const LINE_FEED = 10

/** The newest days of one folder, oldest first. */
export async function collectLogs(folder: string, prefix: string, signal: AbortSignal): Promise<ZipEntry[]> {
  // Names made of dates sort by time as plain text. The limit counts files and not calendar days,
  // and a missing folder gives an empty list.
  const names = (await unlessMissing(readdir(folder)) ?? []).filter((name) => DAILY_LOG.test(name)).sort().slice(-DAYS)
  const entries: ZipEntry[] = []
  for (const name of names) {
    signal.throwIfAborted()
    // O_NOFOLLOW makes a symbolic link fail here, and O_NONBLOCK keeps a named pipe from holding
    // up the open. The checks below use the open handle, so they concern the very file that is
    // read.
    const file = await open(join(folder, name), constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
    try {
      const status = await file.stat()
      // Another name for a file outside would carry that out in a report.
      if (!status.isFile() || status.nlink !== 1) throw new Error('invalid_log_file')
      entries.push({ name: `${prefix}/${name}`, bytes: await readLogTail(file, status.size, signal), modified: status.mtime })
    } finally {
      await file.close()
    }
  }
  return entries
}

/** The end of a log, cut where lines end, with a word about what is missing. */
export async function readLogTail(file: Pick<FileHandle, 'read'>, size: number, signal: AbortSignal): Promise<Uint8Array> {
  const wanted = Math.min(size, LOG_TAIL_BYTES)
  const start = size - wanted
  const buffer = Buffer.alloc(wanted)
  let length = 0
  while (length < wanted) {
    signal.throwIfAborted()
    const { bytesRead } = await file.read(buffer, length, Math.min(CHUNK_BYTES, wanted - length), start + length)
    if (bytesRead === 0) break
    length += bytesRead
  }
  signal.throwIfAborted()
  const read = buffer.subarray(0, length)
  // For 5,000,000 bytes in lines of 100, reading starts at 805,696, the first line feed is at
  // index 3 and the text is kept from 4. Without any line feed `length` is taken, and nothing is
  // kept.
  const first = start === 0 ? 0 : read.indexOf(LINE_FEED) + 1 || length
  const end = Math.max(first, read.lastIndexOf(LINE_FEED) + 1)
  return Buffer.concat([
    start > 0 ? truncated('earlier lines omitted') : '',
    read.subarray(first, end),
    length < wanted || end < length ? truncated('incomplete tail omitted') : '',
  ].map((part) => Buffer.from(part)))
}

const truncated = (what: string): string => `[Vesk Bot log truncated: ${what}]\n`
