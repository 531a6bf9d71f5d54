import type { FileHandle } from 'node:fs/promises'

import { Thread } from '../base/thread.ts'
import { findRipgrep, positionOf, ripgrep } from './ripgrep.ts'
import type { TextHit, TextQuery, walking } from './walk.thread.ts'

export type { TextHit } from './walk.thread.ts'

const SEARCH_MS = 30_000
/** The first ones of so many are shown in order; of more, those that happen to be found first. */
const MAX_FOUND = 5000
const MAX_LINE = 500

export interface SearchOptions {
  /** The folder to search, held open by the caller. */
  readonly folder: string
  readonly limit: number
  /** Whether what is in a file may be shown. */
  readonly accepts: (file: string) => Promise<boolean>
  readonly signal: AbortSignal
}

interface OpenedFile {
  readonly name: string
  readonly fd: number
}

export interface TextSearchOptions extends SearchOptions {
  /** An open file in the folder that is to be searched alone. */
  readonly file?: OpenedFile | undefined
  /** Opens a file in the folder that may be read, and no other. */
  readonly open: (name: string) => Promise<FileHandle>
}

export interface SearchResult<Hit> {
  /** With paths relative to the folder. */
  readonly hits: readonly Hit[]
  readonly truncated?: 'results' | 'time_limit' | undefined
  /** How many files nobody could read. */
  readonly unreadable: number
}

/** Adds a hit; false when that was enough. */
type Add<Hit> = (hit: Hit) => boolean

/** Files whose names fit a pattern, without those that Git ignores. A pattern without wildcards is a part of the name. */
export function findFiles(pattern: string, options: SearchOptions): Promise<SearchResult<string>> {
  const glob = globOf(pattern)
  return limited<string>(options, (file) => file, async (add, signal) => {
    const { folder } = options
    const program = await findRipgrep()
    if (program === undefined) return walk('find', { folder, glob, max: MAX_FOUND }, add, signal)
    const read = records(/([^\0]+)\0/y, ([, file = '']) => add(plain(file)))
    return unreadable(await ripgrep(['--files', `--iglob=${glob}`], { program, cwd: folder, signal }, read))
  })
}

/** Lines that fit a regular expression; one that isn't valid is looked for as it stands. */
export async function searchText(query: TextQuery, { file, open, ...options }: TextSearchOptions): Promise<SearchResult<TextHit>> {
  if (file) return searchPlaces(query, options, [file])
  const found = await searchPlaces(query, options)
  // Meanwhile a link may have stood in the folder for a moment, so this tells only where to look again: in the files that may be read.
  await using handles = new AsyncDisposableStack()
  const files: OpenedFile[] = []
  for (const name of new Set(found.hits.map((hit) => hit.file))) {
    const handle = await open(name).catch(() => undefined)
    if (handle) files.push({ name, fd: handles.use(handle).fd })
  }
  const hits = files.length > 0 ? (await searchPlaces({ ...query, include: undefined }, options, files)).hits : []
  return { ...found, hits }
}

function searchPlaces(query: TextQuery, options: SearchOptions, files?: readonly OpenedFile[]): Promise<SearchResult<TextHit>> {
  const { folder } = options
  const glob = query.include === undefined ? undefined : globOf(query.include)
  return limited<TextHit>(options, (hit) => hit.file, async (add, signal) => {
    const program = await findRipgrep()
    if (program === undefined) {
      let count = 0
      for (const file of files ?? [undefined]) count += await walk('search', { ...query, folder, file, glob, max: MAX_FOUND }, add, signal)
      return count
    }
    const args = [
      '--line-number', '--with-filename', '--no-heading', '--crlf', `--max-columns=${MAX_LINE}`, '--max-columns-preview',
      ...(query.caseSensitive ? [] : ['--ignore-case']), ...(glob === undefined ? [] : [`--iglob=${glob}`]), `--regexp=${query.query}`,
    ]
    const search = (more: readonly string[]): Promise<string> => ripgrep([...more, ...args], {
      program, cwd: folder, files: files?.map(({ fd }) => fd), signal,
    }, records(/([^\0]+)\0(\d+):([^\n]*)\n/y, ([, name = '', line, text = '']) => add({ file: files ? files[positionOf(name)]?.name ?? '' : plain(name), line: Number(line), text: text.slice(0, MAX_LINE) })))
    const errors = await search([])
    return unreadable(/^(?:rg: )?regex parse error/m.test(errors) ? await search(['--fixed-strings']) : errors)
  })
}

async function limited<Hit>(
  { limit, accepts, signal }: SearchOptions,
  fileOf: (hit: Hit) => string,
  search: (add: Add<Hit>, signal: AbortSignal) => Promise<number>,
): Promise<SearchResult<Hit>> {
  const timeout = AbortSignal.timeout(SEARCH_MS)
  const found: Hit[] = []
  let unreadable = 0
  try {
    unreadable = await search((hit) => found.push(hit) < MAX_FOUND, AbortSignal.any([signal, timeout]))
  } catch (error) {
    signal.throwIfAborted()
    if (!timeout.aborted) throw error
  }
  const hits: Hit[] = []
  const accepted = new Map<string, boolean>()
  // The lines of one file keep their order.
  for (const hit of found.sort((a, b) => compare(fileOf(a), fileOf(b)))) {
    const file = fileOf(hit)
    if (!accepted.has(file)) accepted.set(file, await accepts(file))
    if (!accepted.get(file)) continue
    if (hits.length === limit) return { hits, unreadable, truncated: 'results' }
    hits.push(hit)
  }
  return { hits, unreadable, truncated: timeout.aborted ? 'time_limit' : undefined }
}

const compare = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0)

/** For a computer without the program that searches. */
async function walk<Name extends 'find' | 'search', Hit>(
  name: Name, input: Parameters<typeof walking[Name]>[0], add: Add<Hit>, signal: AbortSignal,
): Promise<number> {
  await using thread = new Thread<typeof walking>(new URL('walk.thread.ts', import.meta.url))
  const { hits, unreadable } = await thread.call(name, input as never, signal) as { hits: readonly Hit[]; unreadable: number }
  hits.every(add)
  return unreadable
}

/** Reads whole records out of a stream of text. */
function records(pattern: RegExp, take: (match: RegExpExecArray) => boolean): (text: string) => boolean {
  let rest = ''
  return (text) => {
    rest += text
    let at = 0
    for (;;) {
      pattern.lastIndex = at
      const match = pattern.exec(rest)
      if (!match) break
      at = pattern.lastIndex
      if (!take(match)) return false
    }
    rest = rest.slice(at)
    return true
  }
}

const globOf = (pattern: string): string => (/[*?[{]/.test(pattern) ? pattern : `**/*${pattern}*`)

const plain = (name: string): string => name.replace(/^\.[/\\]/, '').replaceAll('\\', '/')

const unreadable = (errors: string): number => errors.match(/\(os error \d+\)/g)?.length ?? 0
