/*
 * Unpacks a zip file entry by entry, holding each name, type and size to the rules before anything
 * is written for it. The archive is opened once and read through that one descriptor, and its path
 * is compared with it at the end. entriesOf turns the reader's events into a loop, note remembers
 * the names taken so far, and writeEntry checks the bytes against the declared length and
 * checksum. A failure on the way removes the destination.
 */
import { constants } from 'node:fs'
import { lstat, mkdir, open, readdir, realpath, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { crc32 } from 'node:zlib'

import { type Entry, fromFd, type ZipFile } from 'yauzl'

import { envExampleFilter } from './envExample.ts'
import { invalidSource, linkFailure } from './faults.ts'
import { MAX_BYTES, MAX_ENTRIES, MAX_FILE_BYTES, MAX_FILES } from './limits.ts'
import { status } from './safeFiles.ts'

/**
 * The upper byte of versionMadeBy in archives made on Unix; there the upper 16 bits of the
 * external attributes hold a file mode.
 */
const UNIX = 3
/**
 * Leaves the file type of a mode: 0o100644 & 0o170000 is 0o100000, a plain file.
 */
const TYPE = 0o170000
const LINK = 0o120000
const FOLDER = 0o040000
const FILE = 0o100000

/** Unpacks an archive that nobody has to trust into a new folder, and gives the folder in which the package begins. */
export async function extractPluginZip(archive: string, destination: string, signal: AbortSignal, progress: () => void): Promise<string> {
  // O_NOFOLLOW refuses a link in the last place of the path, and O_NONBLOCK keeps the open from
  // hanging on a pipe, which isFile then turns away.
  const handle = await open(archive, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
  let zip: ZipFile | undefined
  try {
    const known = await handle.stat({ bigint: true })
    if (!known.isFile() || known.size > MAX_BYTES) throw invalidSource()
    // The library refuses names that lead out of the folder.
    zip = await read(handle.fd)
    await mkdir(destination, { mode: 0o700 })
    const root = await realpath(destination)
    await unpack(zip, root, signal, progress)
    // Looks at the path again: another file put there, or a write in the meantime, shows in the
    // inode, size or time.
    const now = await status(archive)
    if (now.ino !== known.ino || now.size !== known.size || now.mtimeNs !== known.mtimeNs) throw invalidSource()
    signal.throwIfAborted()
    // An archive that holds just the folder tidy begins in tidy. A single file at the top leaves
    // the root as it is.
    const [first = '', ...others] = await readdir(root)
    return others.length === 0 && (await lstat(join(root, first))).isDirectory() ? join(root, first) : root
  } catch (error) {
    await rm(destination, { recursive: true, force: true })
    throw error
  } finally {
    await handle.close()
  }
}

async function read(descriptor: number): Promise<ZipFile> {
  const { promise, resolve, reject } = Promise.withResolvers<ZipFile>()
  // With lazyEntries the next entry comes only on readEntry, so one is written before another is
  // read. As autoClose is off, the descriptor stays with the caller, who closes it.
  fromFd(descriptor, { lazyEntries: true, autoClose: false, strictFileNames: true, decodeStrings: true }, (error, zip) => (error ? reject(invalidSource(error)) : resolve(zip)))
  return promise
}

async function unpack(zip: ZipFile, root: string, signal: AbortSignal, progress: () => void): Promise<void> {
  /** By their names in lower case, since some systems know no difference. */
  const seen = new Map<string, { name: string; isFolder: boolean }>()
  // promisify loses `this`, hence the bind.
  const openStream = promisify(zip.openReadStream.bind(zip)) as (entry: Entry) => Promise<Readable>
  let [entries, files, total] = [0, 0, 0]
  for await (const entry of entriesOf(zip)) {
    signal.throwIfAborted()
    progress()
    if (++entries > MAX_ENTRIES) throw invalidSource()
    const isFolder = entry.fileName.endsWith('/')
    // NFC makes a composed and a decomposed é one name, so that note sees the clash.
    const name = entry.fileName.replace(/\/$/, '').normalize('NFC')
    const type = entry.versionMadeBy >> 8 === UNIX ? (entry.externalFileAttributes >>> 16) & TYPE : 0
    if (type === LINK) throw linkFailure(entry.fileName)
    // Bit 0 of the flags marks an encrypted entry. Type 0 passes, since archives not made on Unix
    // give none.
    if (!isSafeName(name) || (entry.generalPurposeBitFlag & 1) !== 0 || (type !== 0 && type !== (isFolder ? FOLDER : FILE))) throw invalidSource()
    note(seen, name, isFolder)
    const path = join(root, name)
    if (isFolder) {
      await mkdir(path, { recursive: true, mode: 0o700 })
      continue
    }
    // Declared sizes count before a byte is written; writeEntry then holds the data to them.
    total += entry.uncompressedSize
    if (++files > MAX_FILES || entry.uncompressedSize > MAX_FILE_BYTES || total > MAX_BYTES) throw invalidSource()
    await mkdir(dirname(path), { recursive: true, mode: 0o700 })
    await writeEntry(entry, await openStream(entry), path, signal, progress)
  }
  if (files === 0) throw invalidSource()
}

async function* entriesOf(zip: ZipFile): AsyncGenerator<Entry> {
  for (;;) {
    const { promise, resolve, reject } = Promise.withResolvers<Entry | undefined>()
    const onEnd = (): void => resolve(undefined)
    const onError = (error: unknown): void => reject(invalidSource(error))
    // The listeners stand before readEntry asks, and those that didn't fire are taken off again,
    // or they would pile up with each entry.
    zip.once('entry', resolve).once('end', onEnd).once('error', onError)
    zip.readEntry()
    const entry = await promise
    zip.off('entry', resolve).off('end', onEnd).off('error', onError)
    if (!entry) return
    yield entry
  }
}

/** Refuses two entries that would be one file, or a file and a folder at once. */
function note(seen: Map<string, { name: string; isFolder: boolean }>, name: string, isFolder: boolean): void {
  const segments = name.split('/')
  for (const length of segments.keys()) {
    const part = segments.slice(0, length + 1).join('/')
    const isWhole = part === name
    const before = seen.get(part.toLowerCase())
    const isPartFolder = !isWhole || isFolder
    // After a file a, the entry a/b fails because a would have to be a folder; A/x after a/x fails
    // by its spelling. A folder may come again, a file may not.
    if (before && (before.name !== part || before.isFolder !== isPartFolder || (isWhole && !isFolder))) throw invalidSource()
    seen.set(part.toLowerCase(), { name: part, isFolder: isPartFolder })
  }
}

/** Of names that every system can write, and that mean the same on each. */
const isSafeName = (name: string): boolean =>
  name !== '' && name.length <= 1000 && name.split('/').every((part) => part !== '' && part !== '.' && part !== '..' && !/[\\:*?"<>|\p{Cc}]|[. ]$/u.test(part))

async function writeEntry({ uncompressedSize, crc32: expected, fileName }: Entry, data: Readable, path: string, signal: AbortSignal, progress: () => void): Promise<void> {
  const file = await open(path, constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL | constants.O_NOFOLLOW, 0o600)
  const filter = /(?:^|\/)\.env\.example$/i.test(fileName) ? envExampleFilter() : undefined
  // Without this a loop that waits for the next chunk would not notice the abort.
  const stop = (): void => void data.destroy(new Error('connector_import_cancelled'))
  signal.addEventListener('abort', stop, { once: true })
  let [length, sum] = [0, 0]
  try {
    for await (const chunk of data as AsyncIterable<Buffer>) {
      signal.throwIfAborted()
      progress()
      length += chunk.length
      if (length > uncompressedSize) throw invalidSource()
      // The checksum and length are of the bytes before the filter, which shortens them.
      sum = crc32(chunk, sum)
      await file.writeFile(filter ? filter(chunk) : chunk)
    }
    if (length !== uncompressedSize || sum !== expected) throw invalidSource()
  } finally {
    signal.removeEventListener('abort', stop)
    data.destroy()
    await file.close()
  }
}
