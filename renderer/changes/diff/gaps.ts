import type { DiffHunk } from '#contract/changes/diff.ts'

export type HunkPlace = Pick<DiffHunk, 'oldStart' | 'oldLines' | 'newStart' | 'newLines'>

/** Unchanged lines that a diff leaves out, by their numbers in the newer version. */
export interface GapRange {
  readonly from: number
  readonly to: number
  /** How much lower or higher the lines' numbers were before. */
  readonly offset: number
}

/** A side without lines is named by the line before it. */
const first = (start: number, lines: number): number => (lines > 0 ? start : start + 1)
const next = (start: number, lines: number): number => (lines > 0 ? start + lines : start + 1)

/** The gap before the hunk of that index, or the one after the last hunk, when it is known how long the file is. */
export function gapRange(hunks: readonly HunkPlace[], index: number, total: number | undefined): GapRange | undefined {
  const [before, after] = [hunks[index - 1], hunks[index]]
  const from = before ? next(before.newStart, before.newLines) : 1
  if (after) {
    const end = first(after.newStart, after.newLines)
    return nonEmpty({ from, to: end - 1, offset: first(after.oldStart, after.oldLines) - end })
  }
  return before && total !== undefined ? nonEmpty({ from, to: total, offset: next(before.oldStart, before.oldLines) - from }) : undefined
}

const nonEmpty = (range: GapRange): GapRange | undefined => (range.to >= range.from ? range : undefined)
