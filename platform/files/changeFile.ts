import { randomUUID } from 'node:crypto'
import { copyFile, type FileHandle, link, mkdir, open, rename, rm, unlink } from 'node:fs/promises'
import { basename, dirname } from 'node:path'

import { ExecError } from '../base/execError.ts'
import { errorCode, unlessMissing } from '../base/systemError.ts'
import { type HeldFolder, holdFolder } from './heldFolder.ts'
import { openIn, stampOf } from './openFile.ts'
import { beginUnfinished } from './unfinished.ts'

/** Larger files are neither changed as texts nor kept. */
export const MAX_KEPT_BYTES = 100 * 1024 * 1024

/** A file at one moment. */
export interface FileVersion {
  /** Nothing of a file that is too large to be kept. */
  readonly bytes: Buffer | undefined
  /** Its permission bits. */
  readonly mode: number
}

export interface StampedVersion extends FileVersion {
  readonly stamp: string
}

/** One file before and after; nothing where there is none. */
export interface FileChange {
  readonly path: string
  readonly before: FileVersion | undefined
  readonly after: FileVersion | undefined
}

export interface ChangeFileOptions {
  /** The new content by the present one; nothing removes the file. */
  readonly make: (before: StampedVersion | undefined) => Buffer | undefined
  /** Called before anything changes; gives what takes it back when the change fails after all. */
  readonly keep?: (change: FileChange) => Promise<() => void>
  /** Where the replaced file goes on, so that whoever still has it open writes there. */
  readonly aside?: string
  /** The permissions, if not those of the present file. */
  readonly mode?: number | undefined
  /** Where it is noted for as long as something unfinished may lie beside the file. */
  readonly notes: string
  readonly signal: AbortSignal
}

/** Those that come to one file at the same time do so one after the other. */
const changing = new Map<string, Promise<unknown>>()

/**
 * Writes, replaces or removes the file at a real path in one step, so that nobody ever sees a half of it. It keeps its
 * permissions. A change that somebody else makes meanwhile is noticed, and stays.
 */
export async function changeFile(path: string, options: ChangeFileOptions): Promise<{ change: FileChange; stamp: string | undefined }> {
  const earlier = changing.get(path)
  const work = (earlier ?? Promise.resolve()).then(() => changeNow(path, options))
  const settled = work.catch(() => {})
  changing.set(path, settled)
  try {
    return await work
  } finally {
    if (changing.get(path) === settled) changing.delete(path)
  }
}

async function changeNow(path: string, { make, keep, aside, mode, notes, signal }: ChangeFileOptions) {
  signal.throwIfAborted()
  const name = basename(path)
  const before = await readVersion(path)
  const bytes = make(before)
  const isSame = bytes ? before?.bytes?.equals(bytes) && (mode ?? before.mode) === before.mode : !before
  if (isSame) return { change: { path, before, after: before }, stamp: before?.stamp }
  await using folder = await holdFolder(dirname(path), { create: bytes !== undefined })
  await using unfinished = bytes && (await beginUnfinished(notes, dirname(path)))
  const temporary = bytes && unfinished && (await writeTemporary(folder.at(unfinished.name), bytes, mode ?? before?.mode))
  let undo: (() => void) | undefined
  try {
    const change: FileChange = { path, before, after: bytes && temporary && { bytes, mode: temporary.mode } }
    undo = await keep?.(change)
    signal.throwIfAborted()
    if ((await stampIn(folder, name)) !== before?.stamp) throw new ExecError('file_conflict')
    if (aside !== undefined && before) await putAside(folder.at(name), aside)
    if (temporary) await rename(temporary.path, folder.at(name))
    else await unlink(folder.at(name))
    return { change, stamp: temporary?.stamp }
  } catch (error) {
    undo?.()
    if (temporary) await rm(temporary.path, { force: true })
    throw error
  }
}

/** The file as it is now. */
export async function readVersion(path: string): Promise<StampedVersion | undefined> {
  const folder = await unlessMissing(holdFolder(dirname(path)))
  if (!folder) return undefined
  await using _ = folder
  const handle = await unlessMissing(openIn(folder, basename(path)))
  if (!handle) return undefined
  try {
    const stamp = await stampOf(handle)
    const { size, mode } = await handle.stat()
    return { stamp, mode: mode & 0o777, bytes: size > MAX_KEPT_BYTES ? undefined : await handle.readFile() }
  } finally {
    await handle.close()
  }
}

async function stampIn(folder: HeldFolder, name: string): Promise<string | undefined> {
  const handle = await unlessMissing(openIn(folder, name))
  try {
    return handle && (await stampOf(handle))
  } finally {
    await handle?.close()
  }
}

async function putAside(file: string, aside: string): Promise<void> {
  await mkdir(dirname(aside), { recursive: true, mode: 0o700 })
  try {
    await link(file, aside)
  } catch (error) {
    const code = errorCode(error) ?? ''
    // An earlier attempt was cut off behind this.
    if (code === 'EEXIST') return putAside(file, `${aside}.${randomUUID()}`)
    // Another disk can only have a copy.
    if (!['EXDEV', 'EPERM', 'ENOTSUP', 'EMLINK'].includes(code)) throw error
    await copyFile(file, aside)
  }
}

/** Beside the file, so that it can take its place at once. */
async function writeTemporary(path: string, bytes: Buffer, mode: number | undefined) {
  const handle = await open(path, 'wx', mode)
  try {
    await handle.writeFile(bytes)
    // The system may have taken some away.
    if (mode !== undefined) await handle.chmod(mode)
    await handle.sync()
    return { path, stamp: await stampOf(handle), mode: await modeOf(handle) }
  } catch (error) {
    await rm(path, { force: true })
    throw error
  } finally {
    await handle.close()
  }
}

const modeOf = async (handle: FileHandle): Promise<number> => (await handle.stat()).mode & 0o777
