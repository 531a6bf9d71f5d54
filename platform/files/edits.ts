import { ExecError } from '../base/execError.ts'
import { literal } from '../base/literal.ts'

export interface Edit {
  readonly old: string
  readonly new: string
  readonly replaceAll?: boolean | undefined
}

export interface Change {
  readonly start: number
  readonly end: number
  readonly text: string
}

/**
 * Where the edits change a text, in its order. Each is looked for in the text as it was. Line ends may differ: what is
 * written gets those of the text around it.
 */
export function findEdits(text: string, edits: readonly Edit[]): Change[] {
  return inOrder(edits.flatMap((edit) => placesOf(text, edit)))
}

/** Fails when two of them change the same text. */
export function inOrder(changes: readonly Change[]): Change[] {
  const sorted = [...changes].sort((a, b) => a.start - b.start)
  if (sorted.some(({ start }, index) => start < (sorted[index - 1]?.end ?? 0))) throw new ExecError('edit_overlap')
  return sorted
}

function placesOf(text: string, { old, new: replacement, replaceAll = false }: Edit): Change[] {
  if (old === '') throw new Error('The text to replace is empty. To write a new file, use write_file.')
  const pattern = new RegExp(literal(old).replaceAll(/\r?\n/g, '\\r?\\n'), 'g')
  const found: Change[] = []
  for (const { 0: { length }, index: start } of text.matchAll(pattern)) {
    if (found.length > 0 && !replaceAll) throw new ExecError('edit_not_unique')
    found.push({ start, end: start + length, text: withLineEnds(replacement, lineEndAt(text, start)) })
  }
  if (found.length === 0) throw new Error(`This text isn't in the file: ${JSON.stringify(old.slice(0, 200))}`)
  return found
}

export function applyChanges(text: string, changes: readonly Change[]): string {
  let result = ''
  let at = 0
  for (const { start, end, text: replacement } of changes) {
    result += text.slice(at, start) + replacement
    at = end
  }
  return result + text.slice(at)
}

/** A new text with the line ends of the one that it replaces. */
export const withLineEnds = (text: string, lineEnd: '\n' | '\r\n'): string =>
  lineEnd === '\n' ? text : text.replaceAll(/\r?\n/g, lineEnd)

/** That of the line at this place, or of the one before when it is the last. */
export function lineEndAt(text: string, index: number): '\n' | '\r\n' {
  const next = text.indexOf('\n', index)
  const end = next === -1 ? text.lastIndexOf('\n') : next
  return text[end - 1] === '\r' ? '\r\n' : '\n'
}

/** The changed lines, whole, each group with its place; what is longer is cut off. */
export function diffOf(text: string, changes: readonly Change[], maxLength: number): string {
  let diff = ''
  let line = 1
  let counted = 0
  let grown = 0
  for (let next = 0; next < changes.length && diff.length < maxLength;) {
    const start = text.lastIndexOf('\n', (changes[next]?.start ?? 0) - 1) + 1
    let end = start
    const group: Change[] = []
    for (let change = changes[next]; change && (group.length === 0 || change.start < end); change = changes[++next]) {
      group.push({ ...change, start: change.start - start, end: change.end - start })
      end = text.indexOf('\n', Math.max(change.start, change.end - 1)) + 1 || text.length
    }
    const before = text.slice(start, end)
    const removed = linesOf(before)
    const added = linesOf(applyChanges(before, group))
    line += countLines(text, counted, start)
    counted = start
    diff += `@@ -${line},${removed.length} +${line + grown},${added.length} @@\n`
    diff += [...removed.map((each) => `-${each}\n`), ...added.map((each) => `+${each}\n`)].join('')
    grown += added.length - removed.length
  }
  return diff.slice(0, maxLength)
}

const linesOf = (text: string): string[] => (text === '' ? [] : text.replace(/\r?\n$/, '').split(/\r?\n/))

function countLines(text: string, start: number, end: number): number {
  let count = 0
  for (let at = text.indexOf('\n', start); at !== -1 && at < end; at = text.indexOf('\n', at + 1)) count++
  return count
}
