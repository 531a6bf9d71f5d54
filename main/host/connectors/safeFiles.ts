/*
 * Reads package files without following links and notices when one changes underneath.
 * importResource only looks at a file and leaves the reading to chunks, which streams it in
 * pieces; readSafe returns a small one whole. Both compare the status taken first with that of the
 * opened file and look again after reading, so a replaced file ends in a failure.
 * importFileChanges works on names alone.
 */
import { type BigIntStats, constants } from 'node:fs'
import { type FileHandle, lstat, open, readdir, realpath } from 'node:fs/promises'
import { basename, dirname, join, relative, resolve, sep } from 'node:path'

import type { ConnectorImportFileChanges } from '#contract/connectors/sourceChanges.ts'
import { looksLikeCredentialValue } from '#contract/secrets/credential.ts'
import { isInside } from '#platform/base/isInside.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import { envExampleFilter } from './envExample.ts'
import { importFailure, invalidSource, linkFailure } from './faults.ts'
import { MAX_ENTRIES, MAX_FILE_BYTES } from './limits.ts'

const CHUNK = 64 * 1024
/** A key may lie across two pieces. */
const KEY_WINDOW = 64
const MAX_CHANGES = 300
/**
 * The open fails when the last part is a link, and does not hang on a pipe that has no writer.
 */
const READ = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK

/** Part of a package: held in memory, or read from its file whenever it is needed. */
export type Content = Buffer | FileResource

export interface FileResource {
  readonly byteLength: number
  /** Fails when the file is no longer the one that was looked at. */
  chunks(signal: AbortSignal): AsyncGenerator<Buffer>
}

export const status = (path: string): Promise<BigIntStats> => lstat(path, { bigint: true })

export const exists = async (path: string): Promise<boolean> => (await unlessMissing(lstat(path))) !== undefined

/**
 * Times are compared in nanoseconds, which needs the bigint status; ctime also shows a change
 * whose mtime was set back.
 */
const isSame = (one: BigIntStats, other: BigIntStats): boolean =>
  one.dev === other.dev && one.ino === other.ino && one.size === other.size && one.mtimeNs === other.mtimeNs && one.ctimeNs === other.ctimeNs

/** Refuses a path that is a link, or leads through one. */
export async function refuseLinks(path: string): Promise<void> {
  if ((await lstat(path)).isSymbolicLink()) throw linkFailure(basename(path))
  if ((await realpath(path)) === resolve(path)) return
  // The path differs from its real one, so the climb looks for the nearest linked folder to name
  // it in the failure; the last throw applies when none is found.
  for (let folder = dirname(resolve(path)); folder !== dirname(folder); folder = dirname(folder)) {
    if ((await lstat(folder).catch(() => undefined))?.isSymbolicLink()) throw linkFailure(basename(folder))
  }
  throw linkFailure()
}

export async function* chunksOf(content: Content, signal: AbortSignal): AsyncGenerator<Buffer> {
  signal.throwIfAborted()
  if (Buffer.isBuffer(content)) yield content
  else yield* content.chunks(signal)
}

/** A file of a package, as it is now. */
export async function importResource(root: string, path: string, budget: number): Promise<FileResource> {
  const own = relative(root, path)
  if (own === '' || !isInside(root, path)) throw invalidSource()
  const known = await status(path)
  const place = await realpath(path)
  if (!known.isFile() || known.size > Math.min(budget, MAX_FILE_BYTES)) throw invalidSource()
  const check = async (file: FileHandle): Promise<void> => {
    // The open handle, the path and its real location must all still match what was seen first, as
    // each can change without the others.
    const [opened, now, leads] = await Promise.all([file.stat({ bigint: true }), status(path), realpath(path)])
    if (!isSame(opened, known) || !isSame(now, known) || leads !== place) throw invalidSource()
  }
  return {
    byteLength: Number(known.size),
    async *chunks(signal) {
      signal.throwIfAborted()
      const file = await open(path, READ)
      const filter = basename(path).toLowerCase() === '.env.example' ? envExampleFilter() : undefined
      try {
        await check(file)
        let end = ''
        // 150,000 bytes come as 65,536, 65,536 and 18,928 when each read is full; an early end
        // means that the file shrank.
        for (let at = 0; at < known.size; ) {
          signal.throwIfAborted()
          const { bytesRead, buffer } = await file.read(Buffer.alloc(CHUNK), 0, CHUNK, at)
          if (bytesRead === 0) throw invalidSource()
          at += bytesRead
          const chunk = filter ? filter(buffer.subarray(0, bytesRead)) : buffer.subarray(0, bytesRead)
          const text = end + chunk.toString('utf8')
          if (looksLikeCredentialValue(text)) throw invalidSource()
          end = text.slice(-KEY_WINDOW)
          yield chunk
        }
        // A change during reading shows only here, after the chunks have gone out, so a consumer
        // may rely on the content only once the generator has ended.
        await check(file)
      } finally {
        await file.close()
      }
    },
  }
}

/** A whole small file, which lies in the root and is reached through no link. */
export async function readSafe(root: string, path: string, limit: number, signal: AbortSignal): Promise<Buffer> {
  signal.throwIfAborted()
  if (!isInside(root, path)) throw importFailure('path_outside_plugin')
  // Every part below the root is checked; the root itself is not, so the caller has to give a real
  // path.
  for (let part = path; part !== root && isInside(root, part); part = dirname(part)) {
    if ((await lstat(part)).isSymbolicLink()) throw linkFailure(relative(root, part))
  }
  const known = await status(path)
  if (known.size > limit) throw importFailure('file_too_large')
  if (!known.isFile()) throw importFailure()
  const file = await open(path, READ)
  try {
    if (!isSame(await file.stat({ bigint: true }), known)) throw importFailure()
    const bytes = await file.readFile({ signal })
    // The file may have grown since its size was taken.
    if (bytes.length > limit) throw importFailure('file_too_large')
    if (!isSame(await status(path), known) || !isInside(root, await realpath(path))) throw importFailure()
    return bytes
  } finally {
    await file.close()
  }
}

/** How the files of a new package differ by name from those of the installed one. */
export async function importFileChanges(folder: string, names: readonly string[], signal: AbortSignal): Promise<ConnectorImportFileChanges> {
  const installed = new Set<string>()
  let count = 0
  const walk = async (path: string): Promise<void> => {
    for (const entry of await readdir(path, { withFileTypes: true })) {
      signal.throwIfAborted()
      // Folders count too, and one counter serves the whole tree.
      if (++count > MAX_ENTRIES) throw importFailure()
      const child = join(path, entry.name)
      if (entry.isDirectory()) await walk(child)
      else if (entry.isFile()) installed.add(relative(folder, child))
      else throw importFailure()
    }
  }
  // Without an installed folder, all names count as added.
  if (await exists(folder)) await walk(folder)
  const wanted = new Set(names)
  const added = [...wanted].filter((name) => !installed.has(name)).sort()
  const removed = [...installed].filter((name) => !wanted.has(name)).sort()
  const shown = (paths: readonly string[]): string[] => paths.slice(0, MAX_CHANGES).map((path) => path.replaceAll(sep, '/'))
  // With 301 added and none removed, 300 names are shown and truncated is true.
  return { added: shown(added), removed: shown(removed), truncated: Math.max(added.length, removed.length) > MAX_CHANGES }
}
