import { createHash } from 'node:crypto'
import type { BigIntStats } from 'node:fs'
import { lstat, realpath } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { ExecError } from '../base/execError.ts'
import { unlessMissing } from '../base/systemError.ts'
import { openFile } from './openFile.ts'

/** A folder as it was recorded: its place alone could have gone to another since. */
export interface RecordedFolder {
  readonly path: string
  readonly device: string
  readonly inode: string
}

export interface MarkdownNote {
  readonly path: string
  readonly text: string
  readonly stats: BigIntStats
}

/** Windows would open a device instead. */
const DEVICE = /^(?:con|prn|aux|nul|(?:com|lpt)[1-9¹²³])(?:\.|$)/i

/** Reads a note of a folder as long as it is the very one that was seen; without `expected` it must not exist yet. */
export async function readMarkdownNote(
  root: RecordedFolder,
  reference: string,
  expected: string | undefined,
  signal: AbortSignal,
): Promise<MarkdownNote | undefined> {
  const path = await checkedPath(root, reference, signal)
  const note = await unlessMissing(read(path))
  if ((note && noteVersion(note)) !== expected) throw new ExecError('file_conflict')
  // The folder may have changed meanwhile.
  await checkedPath(root, reference, signal)
  return note
}

/** Differs when the text does, and when another file has taken the note's place. */
export const noteVersion = ({ stats: { dev, ino }, text }: Omit<MarkdownNote, 'path'>): string =>
  `${dev}:${ino}:${createHash('sha256').update(text).digest('hex')}`

async function read(path: string): Promise<MarkdownNote> {
  await using handle = await openFile(path)
  return { path, text: await handle.readFile('utf8'), stats: await handle.stat({ bigint: true }) }
}

async function checkedPath({ path: root, device, inode }: RecordedFolder, reference: string, signal: AbortSignal): Promise<string> {
  const segments = reference.split('/')
  const isPlain = !/[:\\<>"|?*\p{Cc}\p{Cf}]/u.test(reference) && segments.every((segment) => !/^$|^\.|[. ]$/.test(segment) && !DEVICE.test(segment))
  if (!isPlain || !/\.md$/i.test(reference)) throw outside()
  const { dev, ino } = await lstat(root, { bigint: true })
  const path = join(root, ...segments)
  // A link on the way would lead elsewhere.
  const [realRoot, realFolder] = await Promise.all([realpath(root), realpath(dirname(path))])
  if (String(dev) !== device || String(ino) !== inode || realRoot !== root || realFolder !== dirname(path)) throw outside()
  signal.throwIfAborted()
  return path
}

const outside = (): ExecError => new ExecError('outside_workplace')
