import { crc32 } from 'node:zlib'

export interface ZipEntry {
  /** With slashes for folders. */
  readonly name: string
  readonly bytes: Uint8Array
  readonly modified: Date
}

const LOCAL_HEADER = 0x04034b50
const CENTRAL_HEADER = 0x02014b50
const END_OF_DIRECTORY = 0x06054b50
const VERSION = 20
const UNIX = 3 << 8
const UTF8_NAMES = 0x0800
const REGULAR_FILE = 0o100644 * 2 ** 16

/** A zip whose entries are stored as they are, built in memory. */
export function createZip(entries: readonly ZipEntry[]): Buffer {
  const files: Uint8Array[] = []
  const directory: Uint8Array[] = []
  let offset = 0
  for (const { name, bytes, modified } of entries) {
    const nameBytes = Buffer.from(name)
    const { time, date } = dosTime(modified)
    const size = bytes.length
    // Both headers hold the same, from the version on to the length of the name.
    const common = fields([2, VERSION], [2, UTF8_NAMES], [2, 0], [2, time], [2, date], [4, crc32(bytes)], [4, size], [4, size], [2, nameBytes.length], [2, 0])
    const local = [fields([4, LOCAL_HEADER]), common, nameBytes, bytes]
    files.push(...local)
    directory.push(
      fields([4, CENTRAL_HEADER], [2, UNIX | VERSION]), common, fields([2, 0], [2, 0], [2, 0], [4, REGULAR_FILE], [4, offset]), nameBytes,
    )
    offset += lengthOf(local)
  }
  const count = entries.length
  const end = fields([4, END_OF_DIRECTORY], [2, 0], [2, 0], [2, count], [2, count], [4, lengthOf(directory)], [4, offset], [2, 0])
  return Buffer.concat([...files, ...directory, end])
}

/** The local time in the two numbers that a zip has for it. */
export function dosTime(moment: Date): { time: number; date: number } {
  return {
    time: (moment.getHours() << 11) | (moment.getMinutes() << 5) | (moment.getSeconds() >> 1),
    date: (Math.max(0, moment.getFullYear() - 1980) << 9) | ((moment.getMonth() + 1) << 5) | moment.getDate(),
  }
}

const lengthOf = (parts: readonly Uint8Array[]): number => parts.reduce((total, { length }) => total + length, 0)

function fields(...values: readonly (readonly [bytes: 2 | 4, value: number])[]): Buffer {
  const buffer = Buffer.alloc(values.reduce((total, [bytes]) => total + bytes, 0))
  let place = 0
  for (const [bytes, value] of values) place = buffer.writeUIntLE(value, place, bytes)
  return buffer
}
