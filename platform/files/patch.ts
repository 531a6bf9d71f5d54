/*
 * Turns the text of a patch into changes to files in two steps. parsePatch reads either format
 * into one FilePatch for each path, without looking at the files themselves. placeHunks then takes
 * the present text of one file with its hunks and gives changes as offsets into that text. Nothing
 * here reads or writes a file, and a hunk whose lines can't be found makes the whole call throw.
 */
import { type Change, inOrder, lineEndAt } from './edits.ts'

/** What a patch does to one file. */
export type FilePatch =
  | { readonly kind: 'add'; readonly path: string; readonly content: string }
  | { readonly kind: 'delete'; readonly path: string }
  | { readonly kind: 'update'; readonly path: string; readonly moveTo: string | undefined; readonly hunks: readonly Hunk[] }

interface Hunk {
  /** The number of the first line, where the patch tells one. */
  readonly line: number | undefined
  /** A line above the hunk that tells where to look. */
  readonly below: string | undefined
  readonly old: readonly string[]
  readonly new: readonly string[]
  /**
   * Among several places that fit, the last one then comes first.
   */
  readonly atEnd: boolean
}

/**
 * Hunks are read-only for others, but parseHunks fills them line by line and needs arrays that it
 * can push to.
 */
type Writable<T> = { -readonly [Key in keyof T]: T[Key] extends readonly (infer Item)[] ? Item[] : T[Key] }

/** Reads a unified diff, or a patch between "*** Begin Patch" and "*** End Patch"; models write both, and not always with correct counts. */
export function parsePatch(patch: string): FilePatch[] {
  // The last line end goes first, or split would give an empty line that parseHunks takes for a
  // blank line of context.
  const lines = patch.replaceAll('\r\n', '\n').replace(/\n$/, '').split('\n')
  const begin = lines.findIndex((line) => line.trim() === '*** Begin Patch')
  const files = begin === -1 ? parseDiff(lines) : parseSections(lines.slice(begin + 1))
  if (files.length === 0) throw new Error('The patch names no file.')
  return joined(files)
}

/** Some patches come back to a file. */
function joined(files: readonly FilePatch[]): FilePatch[] {
  const result: FilePatch[] = []
  for (const file of files) {
    // Only two updates can be joined: their hunks stay in the order of the patch, and a later new
    // name wins over an earlier one.
    const at = result.findIndex(({ path }) => path === file.path)
    const earlier = result[at]
    if (!earlier) result.push(file)
    else if (earlier.kind === 'update' && file.kind === 'update') result[at] = { ...earlier, moveTo: file.moveTo ?? earlier.moveTo, hunks: [...earlier.hunks, ...file.hunks] }
    else throw new Error(`The patch does different things to ${file.path}.`)
  }
  return result
}

/** All files that a patch writes or removes. */
export const patchedPaths = (files: readonly FilePatch[]): string[] =>
  [...new Set(files.flatMap((file) => (file.kind === 'update' && file.moveTo !== undefined ? [file.path, file.moveTo] : [file.path])))]

function parseSections(lines: readonly string[]): FilePatch[] {
  const files: FilePatch[] = []
  for (let at = 0; at < lines.length;) {
    const [, kind, path = ''] = /^\*\*\* (Add|Update|Delete) File: (.+)$/.exec(lines[at] ?? '') ?? []
    if (lines[at]?.trim() === '*** End Patch') break
    if (kind === undefined) throw new Error(`This line of the patch belongs to no file: ${lines[at]}`)
    // The body runs to the next heading of a file or the end of the patch. "*** Move to" and "***
    // End of File" don't stop it, since they belong to the file.
    const start = ++at
    while (at < lines.length && !/^\*\*\* (?:(?:Add|Update|Delete) File: |End Patch)/.test(lines[at] ?? '')) at++
    const body = lines.slice(start, at)
    if (kind === 'Delete') files.push({ kind: 'delete', path })
    else if (kind === 'Add') files.push({ kind: 'add', path, content: body.map((line) => `${line.replace(/^\+/, '')}\n`).join('') })
    else {
      const moveTo = /^\*\*\* Move to: (.+)$/.exec(body[0] ?? '')?.[1]
      files.push({ kind: 'update', path, moveTo, hunks: parseHunks(moveTo === undefined ? body : body.slice(1)) })
    }
  }
  return files
}

function parseDiff(lines: readonly string[]): FilePatch[] {
  // A removed line "-- x" also shows as "--- x", so it counts as a heading only with "+++ " right
  // below.
  const heads = lines.flatMap((line, index) => (line.startsWith('--- ') && lines[index + 1]?.startsWith('+++ ') ? [index] : []))
  return heads.map((head, index): FilePatch => {
    const [before, after] = [nameOf(lines[head], 'a/'), nameOf(lines[head + 1], 'b/')]
    // Git's lines about the next file stand above its "---", so they end up behind this file's
    // hunks and would be read as context.
    const hunks = parseHunks(lines.slice(head + 2, heads[index + 1]).filter((line) => !/^(?:diff --git |index [0-9a-f]+\.\.|(?:new|deleted) file mode |similarity index )/.test(line)))
    if (after === undefined) return { kind: 'delete', path: before ?? '' }
    if (before === undefined) return { kind: 'add', path: after, content: hunks.flatMap((hunk) => hunk.new).map((line) => `${line}\n`).join('') }
    return { kind: 'update', path: before, moveTo: after === before ? undefined : after, hunks }
  })
}

/** Nothing for a file that isn't there on this side. */
function nameOf(line = '', prefix: string): string | undefined {
  const name = line.slice(4).replace(/\t.*$/, '').trim()
  return name === '/dev/null' ? undefined : name.startsWith(prefix) ? name.slice(prefix.length) : name
}

function parseHunks(lines: readonly string[]): Hunk[] {
  const hunks: Writable<Hunk>[] = []
  const begin = (line?: number, below?: string): Writable<Hunk> => {
    const hunk = { line, below, old: [], new: [], atEnd: false }
    hunks.push(hunk)
    return hunk
  }
  for (const line of lines) {
    const numbered = /^@@ -(\d+)(?:,\d+)? \+\d+(?:,\d+)? @@/.exec(line)
    if (numbered) begin(Number(numbered[1]))
    else if (line.startsWith('@@')) begin(undefined, line.slice(2).trim() || undefined)
    else if (line === '*** End of File') (hunks.at(-1) ?? begin()).atEnd = true
    else if (!line.startsWith('\\')) {
      // Lines may come without any "@@" above them; they open a hunk that has no hints.
      const hunk = hunks.at(-1) ?? begin()
      // An empty line between others often loses its blank.
      const text = line.slice(1)
      // What starts with neither sign is context and goes to both lists: " a", "-b", "+B" give old
      // [a, b] and new [a, B].
      if (!line.startsWith('+')) hunk.old.push(text)
      if (!line.startsWith('-')) hunk.new.push(text)
    }
  }
  return hunks.filter((hunk) => hunk.old.length + hunk.new.length > 0)
}

/** Where the hunks change a text. The lines decide, not their numbers, which only choose among several places. */
export function placeHunks(text: string, hunks: readonly Hunk[]): Change[] {
  // Offsets at which lines start: "a\nb\n" gives 0, 2 and 4, and the 4 is dropped next because no
  // line starts there. An empty text is left with no lines.
  const starts = [0, ...Array.from(text.matchAll(/\n/g), ({ index }) => index + 1)]
  if (starts.at(-1) === text.length) starts.pop()
  const lines = starts.map((start, index) => text.slice(start, starts[index + 1] ?? text.length).replace(/\r?\n$/, ''))
  let from = 0
  const changes = hunks.map((hunk): Change => {
    // The search goes on behind the previous hunk, so equal lines are met in turn; only a hunk
    // that isn't found there is looked for from the top.
    const at = findLines(lines, hunk, from) ?? findLines(lines, hunk, 0)
    if (at === undefined) throw new Error(`These lines of the patch aren't in the file:\n${hunk.old.join('\n').slice(0, 500)}`)
    from = at + hunk.old.length
    const start = starts[at] ?? text.length
    const end = starts[from] ?? text.length
    const lineEnd = lineEndAt(text, start)
    // True when the change reaches the end of a text without a last line end. In "a\nb", putting c
    // in place of b adds none, so "a\nc" comes out; adding c behind b needs one before it too,
    // which gives "a\nb\nc\n".
    const isLast = end === text.length && text !== '' && !text.endsWith('\n')
    const added = hunk.new.join(lineEnd) + (hunk.new.length > 0 && !(isLast && end > start) ? lineEnd : '')
    return { start, end, text: isLast && start === end ? lineEnd + added : added }
  })
  return inOrder(changes)
}

function findLines(lines: readonly string[], { line, below, old, atEnd }: Hunk, from: number): number | undefined {
  // A hint that isn't found gives -1 + 1 = 0, and so from. For the lines f:, x, g:, x the hint
  // "g:" is at index 2, and the search starts at 3.
  const start = below === undefined ? from : lines.findIndex((each, index) => index >= from && each.trim() === below.trim()) + 1 || from
  // With no old lines this is an insertion. Its number names the line before it, so it serves as
  // an index unchanged: 0 is the top, 2 is behind the second line.
  if (old.length === 0) return atEnd || (line === undefined && below === undefined) ? lines.length : Math.min(line ?? start, lines.length)
  // Exact lines first, then without blanks at the end, then without blanks on both sides. A looser
  // match counts only when no stricter one exists, even if it is nearer.
  for (const same of [(a: string) => a, (a: string) => a.trimEnd(), (a: string) => a.trim()]) {
    const wanted = old.map(same)
    const places: number[] = []
    for (let at = start; at + wanted.length <= lines.length; at++) {
      if (wanted.every((each, index) => same(lines[at + index] ?? '') === each)) places.push(at)
    }
    if (atEnd) places.reverse()
    const [first] = line === undefined ? places : places.sort((a, b) => Math.abs(a + 1 - line) - Math.abs(b + 1 - line))
    if (first !== undefined) return first
  }
  return undefined
}
