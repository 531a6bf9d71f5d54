/*
 * Reads, searches and changes files on this computer for one tool call. A path that the call names
 * first goes through `leave.path`, and the work is done on the path that this returns. `readFile`
 * and each change note the file's stamp in `seen`, which the calls of one session share, so that a
 * later `writeFile` notices when the file has changed in between. Writes, edits and patches all
 * end in `#change`, which hands `changeFile` a function from the old version to the new bytes.
 * Both kinds of search go through `#search`, which holds the folder open while it runs.
 */
import { createHash } from 'node:crypto'
import { type FileHandle, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import { ExecError } from '#platform/base/execError.ts'
import { changeFile, type FileChange, MAX_KEPT_BYTES, readVersion, type StampedVersion } from '#platform/files/changeFile.ts'
import { applyChanges, diffOf, findEdits, lineEndAt, withLineEnds } from '#platform/files/edits.ts'
import { holdFolder } from '#platform/files/heldFolder.ts'
import { listFolder } from '#platform/files/listFolder.ts'
import { openFile, stampOf } from '#platform/files/openFile.ts'
import { type FilePatch, parsePatch, placeHunks } from '#platform/files/patch.ts'
import { readLines } from '#platform/files/readLines.ts'
import { findFiles, type SearchResult, searchText, type TextSearchOptions } from '#platform/files/search.ts'
import { decodeText, encodeText, UTF_8 } from '#platform/files/textFormat.ts'

import type { ToolCall } from '../../tools/tool.ts'
import type { WorkFiles, Written } from './workFiles.types.ts'

const MAX_ENTRIES = 500
const MAX_HITS = 200
/**
 * Applies when a call names no limit of its own; a larger one is passed on as it is.
 */
const MAX_LINES = 2000
const MAX_DIFF = 8192

export interface LocalFilesOptions extends Pick<ToolCall, 'leave' | 'signal'> {
  /** By path, how the Bot last saw each file. */
  readonly seen: Map<string, string>
  readonly keep: (change: FileChange) => Promise<() => void>
  /** Of files that are being written. */
  readonly notes: string
}

/** The files of this computer, for one call of a tool. */
export class LocalFiles implements WorkFiles {
  readonly #options: LocalFilesOptions

  constructor(options: LocalFilesOptions) {
    this.#options = options
  }

  listDir: WorkFiles['listDir'] = async ({ path: wanted, depth = 1 }) => {
    const { leave, signal } = this.#options
    const path = await leave.path(wanted)
    return { path, ...(await listFolder(path, { depth, limit: MAX_ENTRIES, accepts: this.#accepts(path), signal })) }
  }

  readFile: WorkFiles['readFile'] = async ({ path: wanted, offset = 0, limit = MAX_LINES }) => {
    const { leave, signal, seen } = this.#options
    const path = await leave.path(wanted)
    await using file = await openFile(path)
    // Taken before the lines are read: if the file changes meanwhile, `seen` holds the older
    // stamp, and the next `writeFile` ends in a conflict instead of replacing text that the Bot
    // never saw.
    const stamp = await stampOf(file)
    const lines = await readLines(file, { offset, limit, signal })
    // Reached only when reading worked. A part of the file is enough to count as having seen it.
    seen.set(path, stamp)
    return { path, ...lines }
  }

  readBytes: WorkFiles['readBytes'] = async ({ path, maxBytes }) => {
    await using file = await openFile(await this.#options.leave.path(path))
    // Asked of the open handle before anything is loaded, so a file that is too large never fills
    // the memory. One of exactly `maxBytes` is still returned.
    const { size } = await file.stat()
    return size > maxBytes ? undefined : await file.readFile()
  }

  findFiles: WorkFiles['findFiles'] = async ({ path, pattern }) => {
    const { hits, ...result } = await this.#search(path, (options) => findFiles(pattern, options))
    // A file can vanish between the search and this look at its size; it then counts as 0 bytes
    // and doesn't fail the whole search.
    const files = await Promise.all(hits.map(async (name) => ({ name, size: (await stat(join(result.path, name)).catch(() => undefined))?.size ?? 0 })))
    return { ...result, files }
  }

  searchText: WorkFiles['searchText'] = async ({ path, matchNames = false, skipHardLinks = false, ...query }) => {
    const { hits, ...result } = await this.#search(path, (options) => searchText(query, { ...options, ...(skipHardLinks && { accepts: withoutHardLinks(options) }) }))
    const named = matchNames ? (await this.#search(path, (options) => findFiles(query.query, options))).hits : []
    const matches = [...named.map((file) => ({ file, line: 1, text: '', name: true as const })), ...hits]
    // Both searches have their own limit, so up to 400 matches can meet here. Names come first: of
    // 150 names and 120 lines of text, all the names and 50 lines stay.
    return { ...result, matches: matches.slice(0, MAX_HITS) }
  }

  writeFile: WorkFiles['writeFile'] = async ({ path, content, expectedHash }) => {
    const { seen } = this.#options
    return this.#change(path, (before, real) => {
      const known = seen.get(real)
      // Without a hash, a file that the session never saw may be written, but a known one must
      // still have the same stamp; if it was deleted since, that is a conflict too. A given hash
      // decides alone, and `null` fits a file that isn't there.
      const isExpected = expectedHash === undefined ? known === undefined || known === before?.stamp : expectedHash === digestOf(before)
      if (!isExpected) throw new ExecError('file_conflict')
      // A text keeps the form of the one that it replaces.
      const old = before?.bytes && decodeText(before.bytes)
      // Where there is no old text to follow, as with a new or a binary file, the content is
      // written as UTF-8.
      return old ? encodeText(withLineEnds(content, lineEndAt(old.text, 0)), old.format) : encodeText(content, UTF_8)
    })
  }

  editFile: WorkFiles['editFile'] = async ({ path, edits }) => {
    let diff = ''
    // The edits are looked up in the version that `changeFile` hands over, not in what the Bot
    // read earlier, so no stamp is compared. The diff is made in here because the old text is
    // known nowhere else.
    const written = await this.#change(path, (before) => {
      if (!before) throw new ExecError('file_not_found')
      const { text, format } = textOf(before)
      const changes = findEdits(text, edits)
      diff = diffOf(text, changes, MAX_DIFF)
      return encodeText(applyChanges(text, changes), format)
    })
    return { ...written, diff }
  }

  applyPatch: WorkFiles['applyPatch'] = async ({ patch }) => {
    // Every file is planned before the first is written, so a patch that doesn't fit one of them
    // fails with nothing changed.
    const planned = (await Promise.all(parsePatch(patch).map((file) => this.#plan(file)))).flat()
    const done: (Written & { deleted: boolean })[] = []
    for (const { path, bytes, stamp, mode } of planned) {
      try {
        const make = (before: StampedVersion | undefined): Buffer | undefined => {
          // The file may have changed since it was planned. For a new file or the target of a move
          // the planned stamp is `undefined`, so anything that is there by now is a conflict.
          if (before?.stamp !== stamp) throw new ExecError('file_conflict')
          return bytes
        }
        done.push({ ...(await this.#change(path, make, mode)), deleted: bytes === undefined })
      } catch (error) {
        // As long as nothing was written, the error goes out as it is. After that, the message has
        // to say which files are already changed, since they aren't put back.
        if (done.length === 0) throw error
        throw new Error(`Only a part was done: ${done.map((file) => file.path).join(', ')}. It failed at ${path}.`, { cause: error })
      }
    }
    return done
  }

  /** What becomes of a file, before anything is written. */
  async #plan(file: FilePatch): Promise<PlannedChange[]> {
    const { leave } = this.#options
    const before = await readVersion(await leave.path(file.path))
    if (file.kind === 'add') {
      if (before) throw new Error(`${file.path} is there already.`)
      return [{ path: file.path, bytes: encodeText(file.content, UTF_8), stamp: undefined }]
    }
    if (!before) throw new Error(`There is no ${file.path}.`)
    const removal = { path: file.path, bytes: undefined, stamp: before.stamp }
    if (file.kind === 'delete') return [removal]
    const { text, format } = textOf(before)
    const bytes = encodeText(applyChanges(text, placeHunks(text, file.hunks)), format)
    // A move is two changes, the new file first: if the second fails, the content is there twice
    // rather than lost. The new file gets the mode of the old one.
    return file.moveTo === undefined ? [{ ...removal, bytes }] : [{ path: file.moveTo, bytes, stamp: undefined, mode: before.mode }, removal]
  }

  async #change(wanted: string, make: (before: StampedVersion | undefined, path: string) => Buffer | undefined, mode?: number): Promise<Written> {
    const { leave, signal, keep, notes, seen } = this.#options
    const path = await leave.path(wanted)
    const { change, stamp } = await changeFile(path, { make: (before) => make(before, path), keep, mode, notes, signal })
    // The Bot knows what it has just written, so its next write to this file is no conflict.
    if (stamp !== undefined) seen.set(path, stamp)
    return { path, bytes: change.after?.bytes?.length ?? 0 }
  }

  /** In a folder, or in one file alone. */
  async #search<Hit>(wanted: string, search: (options: TextSearchOptions) => Promise<SearchResult<Hit>>) {
    const { leave, signal } = this.#options
    const path = await leave.path(wanted)
    const isFolder = (await stat(path)).isDirectory()
    // For one file alone, the folder around it becomes the root, and the hits are named relative
    // to that.
    const root = isFolder ? path : dirname(path)
    await using folder = await holdFolder(root)
    await using file = isFolder ? undefined : await openFile(path)
    const accepts = this.#accepts(root)
    // Each file asks for leave again when it is opened, and the path opened is the one that this
    // returns.
    const open = async (name: string): Promise<FileHandle> => openFile(await leave.path(join(root, name)))
    const { hits, truncated, unreadable } = await search({ folder: folder.at(''), file: file && { name: basename(path), fd: file.fd }, limit: MAX_HITS, accepts, open, signal })
    return { path: root, hits, truncated, skippedUnreadable: unreadable }
  }

  /** What lies below an allowed folder can be closed to Bots all the same. */
  #accepts(folder: string): (name: string) => Promise<boolean> {
    // A refusal becomes `false`, so a closed entry is passed over and doesn't end the whole
    // listing or search.
    return (name) => this.#options.leave.path(join(folder, name)).then(() => true, () => false)
  }
}

interface PlannedChange {
  readonly path: string
  /** Nothing removes the file. */
  readonly bytes: Buffer | undefined
  /**
   * `undefined` when no file may be there yet.
   */
  readonly stamp: string | undefined
  readonly mode?: number
}

function textOf({ bytes }: StampedVersion) {
  // A version comes without its bytes when the file is too large to be kept.
  if (!bytes) throw new Error(`The file is larger than ${MAX_KEPT_BYTES / 1024 / 1024} MB.`)
  const decoded = decodeText(bytes)
  if (!decoded) throw new Error('This is a binary file.')
  return decoded
}

/**
 * A file with a second hard link has another name, perhaps in a place that is closed to Bots, and
 * a check of this path alone can't tell.
 */
const withoutHardLinks = ({ folder, accepts }: TextSearchOptions) => async (name: string): Promise<boolean> =>
  (await stat(join(folder, name))).nlink === 1 && accepts(name)

const digestOf = (version: StampedVersion | undefined): string | null =>
  version?.bytes ? createHash('sha256').update(version.bytes).digest('hex') : null
