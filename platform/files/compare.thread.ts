import { readFileSync } from 'node:fs'

import { serveThread } from '../base/thread.ts'
import { type Hunk, hunksOf } from './hunks.ts'
import { diffLines } from './lineDiff.ts'
import { decodeText } from './textFormat.ts'

/** The files that hold two versions of one; nothing where there was none. */
export interface VersionFiles {
  readonly before: string | undefined
  readonly after: string | undefined
}

export interface LineCounts {
  readonly isBinary: boolean
  readonly added: number
  readonly removed: number
}

export interface Comparison extends LineCounts {
  /** None of a file that is too large to be shown. */
  readonly hunks: readonly Hunk[] | undefined
}

const MAX_SHOWN = 50_000

const count = (files: readonly VersionFiles[]): LineCounts[] => files.map((versions) => {
  const { isBinary, added, removed } = compareLines(versions)
  return { isBinary, added, removed }
})

function compare(versions: VersionFiles): Comparison {
  const { older = [], newer = [], changes, ...counts } = compareLines(versions)
  return { ...counts, hunks: counts.added + counts.removed > MAX_SHOWN ? undefined : hunksOf(older, newer, changes) }
}

/** Some lines without their ends, from the first one on, and how many there are; nothing when it isn't a text. */
function lines({ file, from, count: length }: { readonly file: string; readonly from: number; readonly count: number }) {
  const all = linesOf(file)
  return all && { lines: all.slice(from, from + length).map((line) => line.replace(/\r?\n$/, '')), total: all.length }
}

function compareLines({ before, after }: VersionFiles) {
  const [older, newer] = [linesOf(before), linesOf(after)]
  if (!older || !newer) return { isBinary: true, added: 0, removed: 0, changes: [] }
  const changes = diffLines(older, newer)
  return {
    isBinary: false, older, newer, changes,
    added: changes.reduce((sum, { newStart, newEnd }) => sum + newEnd - newStart, 0),
    removed: changes.reduce((sum, { start, end }) => sum + end - start, 0),
  }
}

function linesOf(file: string | undefined): string[] | undefined {
  const text = file === undefined ? '' : decodeText(readFileSync(file))?.text
  return text === undefined ? undefined : text.match(/[^\n]*\n|[^\n]+$/g) ?? []
}

export const comparing = serveThread({ count, compare, lines })
