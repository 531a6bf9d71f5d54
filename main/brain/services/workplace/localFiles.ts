import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import { ExecError } from '#platform/base/execError.ts'
import { changeFile, type FileChange, MAX_KEPT_BYTES, type StampedVersion } from '#platform/files/changeFile.ts'
import { applyChanges, diffOf, findEdits, lineEndAt, withLineEnds } from '#platform/files/edits.ts'
import { holdFolder } from '#platform/files/heldFolder.ts'
import { listFolder } from '#platform/files/listFolder.ts'
import { openFile, stampOf } from '#platform/files/openFile.ts'
import { readLines } from '#platform/files/readLines.ts'
import { findFiles, type SearchOptions, type SearchResult, searchText } from '#platform/files/search.ts'
import { decodeText, encodeText, UTF_8 } from '#platform/files/textFormat.ts'

import type { ToolCall } from '../../tools/tool.ts'
import type { WorkFiles } from './workFiles.types.ts'

const MAX_ENTRIES = 500
const MAX_HITS = 200
const MAX_LINES = 2000
const MAX_DIFF = 8192

export interface LocalFilesOptions extends Pick<ToolCall, 'leave' | 'signal'> {
  /** By path, how the Bot last saw each file. */
  readonly seen: Map<string, string>
  readonly keep: (change: FileChange) => Promise<() => void>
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
    const stamp = await stampOf(file)
    const lines = await readLines(file, { offset, limit, signal })
    seen.set(path, stamp)
    return { path, ...lines }
  }

  readBytes: WorkFiles['readBytes'] = async ({ path, maxBytes }) => {
    await using file = await openFile(await this.#options.leave.path(path))
    const { size } = await file.stat()
    return size > maxBytes ? undefined : await file.readFile()
  }

  findFiles: WorkFiles['findFiles'] = async ({ path, pattern }) => {
    const { hits, ...result } = await this.#search(path, (options) => findFiles(pattern, options))
    const files = await Promise.all(hits.map(async (name) => ({ name, size: (await stat(join(result.path, name)).catch(() => undefined))?.size ?? 0 })))
    return { ...result, files }
  }

  searchText: WorkFiles['searchText'] = async ({ path, matchNames = false, skipHardLinks = false, ...query }) => {
    const { hits, ...result } = await this.#search(path, (options) => searchText(query, { ...options, ...(skipHardLinks && { accepts: withoutHardLinks(options) }) }))
    const named = matchNames ? (await this.#search(path, (options) => findFiles(query.query, options))).hits : []
    const matches = [...named.map((file) => ({ file, line: 1, text: '', name: true as const })), ...hits]
    return { ...result, matches: matches.slice(0, MAX_HITS) }
  }

  writeFile: WorkFiles['writeFile'] = async ({ path, content, expectedHash }) => {
    const { seen } = this.#options
    return this.#change(path, (before, real) => {
      const known = seen.get(real)
      const isExpected = expectedHash === undefined ? known === undefined || known === before?.stamp : expectedHash === digestOf(before)
      if (!isExpected) throw new ExecError('file_conflict')
      // A text keeps the form of the one that it replaces.
      const old = before?.bytes && decodeText(before.bytes)
      return old ? encodeText(withLineEnds(content, lineEndAt(old.text, 0)), old.format) : encodeText(content, UTF_8)
    })
  }

  editFile: WorkFiles['editFile'] = async ({ path, edits }) => {
    let diff = ''
    const written = await this.#change(path, (before) => {
      if (!before) throw new ExecError('file_not_found')
      if (!before.bytes) throw new Error(`The file is larger than ${MAX_KEPT_BYTES / 1024 / 1024} MB.`)
      const old = decodeText(before.bytes)
      if (!old) throw new Error('This is a binary file.')
      const changes = findEdits(old.text, edits)
      diff = diffOf(old.text, changes, MAX_DIFF)
      return encodeText(applyChanges(old.text, changes), old.format)
    })
    return { ...written, diff }
  }

  async #change(wanted: string, make: (before: StampedVersion | undefined, path: string) => Buffer) {
    const { leave, signal, keep, seen } = this.#options
    const path = await leave.path(wanted)
    const { change, stamp } = await changeFile(path, { make: (before) => make(before, path), keep, signal })
    if (stamp !== undefined) seen.set(path, stamp)
    return { path, bytes: change.after?.bytes?.length ?? 0 }
  }

  /** In a folder, or in one file alone. */
  async #search<Hit>(wanted: string, search: (options: SearchOptions) => Promise<SearchResult<Hit>>) {
    const { leave, signal } = this.#options
    const path = await leave.path(wanted)
    const isFolder = (await stat(path)).isDirectory()
    const root = isFolder ? path : dirname(path)
    await using folder = await holdFolder(root)
    await using file = isFolder ? undefined : await openFile(path)
    const accepts = this.#accepts(root)
    const { hits, truncated, unreadable } = await search({ folder: folder.at(''), file: file && { name: basename(path), fd: file.fd }, limit: MAX_HITS, accepts, signal })
    return { path: root, hits, truncated, skippedUnreadable: unreadable }
  }

  /** What lies below an allowed folder can be closed to Bots all the same. */
  #accepts(folder: string): (name: string) => Promise<boolean> {
    return (name) => this.#options.leave.path(join(folder, name)).then(() => true, () => false)
  }
}

const withoutHardLinks = ({ folder, accepts }: SearchOptions) => async (name: string): Promise<boolean> =>
  (await stat(join(folder, name))).nlink === 1 && accepts(name)

const digestOf = (version: StampedVersion | undefined): string | null =>
  version?.bytes ? createHash('sha256').update(version.bytes).digest('hex') : null
