import { createHash } from 'node:crypto'

import type { ChangedLines } from './lineDiff.ts'

/** Changed lines with some around them, as unified diffs show them. */
export interface Hunk {
  readonly header: string
  readonly oldStart: number
  readonly oldLines: number
  readonly newStart: number
  readonly newLines: number
  /** Each begins with the sign that says what became of it. */
  readonly lines: readonly string[]
  /** The same for the same lines, wherever they stand. */
  readonly digest: string
}

const CONTEXT = 3

/** `older` and `newer` are the lines with their ends. */
export function hunksOf(older: readonly string[], newer: readonly string[], changes: readonly ChangedLines[]): Hunk[] {
  const groups: ChangedLines[][] = []
  for (const change of changes) {
    const last = groups.at(-1)
    if (last && change.start - (last.at(-1)?.end ?? 0) <= 2 * CONTEXT) last.push(change)
    else groups.push([change])
  }
  return groups.map((group) => hunkOf(older, newer, group))
}

function hunkOf(older: readonly string[], newer: readonly string[], group: readonly ChangedLines[]): Hunk {
  const lines: string[] = []
  const add = (sign: string, from: readonly string[], start: number, end: number): void => {
    for (const line of from.slice(start, end)) {
      lines.push(sign + line.replace(/\n$/, ''))
      if (!line.endsWith('\n')) lines.push('\\ No newline at end of file')
    }
  }
  const [first, last] = [group[0], group.at(-1)]
  const start = Math.max(0, (first?.start ?? 0) - CONTEXT)
  const newStart = (first?.newStart ?? 0) - ((first?.start ?? 0) - start)
  const end = Math.min(older.length, (last?.end ?? 0) + CONTEXT)
  let at = start
  for (const change of group) {
    add(' ', older, at, change.start)
    add('-', older, change.start, change.end)
    add('+', newer, change.newStart, change.newEnd)
    at = change.end
  }
  add(' ', older, at, end)
  const [oldLines, newLines] = [end - start, (last?.newEnd ?? 0) + end - (last?.end ?? 0) - newStart]
  // A side without lines is named by the line before it.
  const place = { oldStart: oldLines === 0 ? start : start + 1, oldLines, newStart: newLines === 0 ? newStart : newStart + 1, newLines }
  return {
    ...place, lines,
    header: `@@ -${place.oldStart},${oldLines} +${place.newStart},${newLines} @@`,
    digest: createHash('sha256').update(lines.join('\n')).digest('hex'),
  }
}
