import type { DiffHunk } from '#contract/changes/diff.ts'

export interface DiffLine {
  /** "meta": a remark about the line before, such as that the file ends without a line's end. */
  readonly kind: 'add' | 'del' | 'ctx' | 'meta'
  /** Its numbers in the older and the newer version. */
  readonly old: number | null
  readonly new: number | null
  readonly text: string
  /** What of it changed: from one place in the text to another. */
  readonly mark?: readonly [from: number, to: number]
}

/** Below this share of equal characters two lines have nothing to do with each other. */
const LEAST_ALIKE = 0.3

export function parseHunk({ oldStart, newStart, lines }: Pick<DiffHunk, 'oldStart' | 'newStart' | 'lines'>): DiffLine[] {
  let [older, newer] = [oldStart, newStart]
  return markPairs(lines.map((line): DiffLine => {
    const text = line.slice(1)
    if (line.startsWith('+')) return { kind: 'add', old: null, new: newer++, text }
    if (line.startsWith('-')) return { kind: 'del', old: older++, new: null, text }
    if (line.startsWith('\\')) return { kind: 'meta', old: null, new: null, text }
    return { kind: 'ctx', old: older++, new: newer++, text }
  }))
}

/** Marks what differs between lines that were replaced by others, each with its successor. */
export function markPairs(lines: readonly DiffLine[]): DiffLine[] {
  const marked = [...lines]
  const endOf = (start: number, kind: DiffLine['kind']): number => {
    let end = start
    while (lines[end]?.kind === kind) end += 1
    return end
  }
  for (let start = 0; start < lines.length;) {
    const added = endOf(start, 'del')
    const end = endOf(added, 'add')
    for (let index = 0; index < Math.min(added - start, end - added); index += 1) {
      const [before, after] = [lines[start + index], lines[added + index]]
      const marks = before && after && difference(before.text, after.text)
      if (!marks) continue
      if (marks[0]) marked[start + index] = { ...before, mark: marks[0] }
      if (marks[1]) marked[added + index] = { ...after, mark: marks[1] }
    }
    start = Math.max(end, start + 1)
  }
  return marked
}

type Mark = readonly [from: number, to: number]

function difference(before: string, after: string): [Mark | undefined, Mark | undefined] | undefined {
  const [shorter, longer] = [Math.min(before.length, after.length), Math.max(before.length, after.length)]
  let prefix = 0
  while (prefix < shorter && before[prefix] === after[prefix]) prefix += 1
  // A character of two units is marked as a whole.
  if (isHalf(before, prefix) || isHalf(after, prefix)) prefix -= 1
  let suffix = 0
  while (suffix < shorter - prefix && before.at(-1 - suffix) === after.at(-1 - suffix)) suffix += 1
  if (isHalf(before, before.length - suffix) || isHalf(after, after.length - suffix)) suffix -= 1
  const alike = prefix + suffix
  if (alike === 0 || alike < LEAST_ALIKE * longer) return undefined
  const markOf = ({ length }: string): Mark | undefined => (length - suffix > prefix ? [prefix, length - suffix] : undefined)
  return [markOf(before), markOf(after)]
}

const isHalf = (text: string, place: number): boolean => place > 0 && /^[\uDC00-\uDFFF]/.test(text.slice(place)) && /[\uD800-\uDBFF]$/.test(text.slice(0, place))
