import { lstatSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

import { serveThread } from '../base/thread.ts'
import { type Hunk, hunksOf } from './hunks.ts'
import { diffLines } from './lineDiff.ts'
import { decodeText, textFormat } from './textFormat.ts'

/** The file that holds it, or the content itself. */
export type Content = string | Uint8Array

/** Two versions of one file; nothing where there was none. */
export interface VersionFiles {
  readonly before: Content | undefined
  readonly after: Content | undefined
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
const MAX_COUNTED = 20 * 1024 * 1024
const BEGINNING = 8000

const count = (files: readonly VersionFiles[]): LineCounts[] => files.map((versions) => {
  const { isBinary, added, removed } = compareLines(versions)
  return { isBinary, added, removed }
})

function compare(versions: VersionFiles): Comparison {
  const { older = [], newer = [], changes, ...counts } = compareLines(versions)
  return { ...counts, hunks: counts.added + counts.removed > MAX_SHOWN ? undefined : hunksOf(older, newer, changes) }
}

/** Some lines without their ends, from the first one on, and how many there are; nothing when it isn't a text. */
function lines({ file, from, count: length }: { readonly file: Content; readonly from: number; readonly count: number }) {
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

function linesOf(file: Content | undefined): string[] | undefined {
  const text = file === undefined ? '' : decodeText(typeof file === 'string' ? readFileSync(file) : file)?.text
  return text === undefined ? undefined : text.match(/[^\n]*\n|[^\n]+$/g) ?? []
}

/** How many lines each file of a folder has, and whether it is binary; nothing for what can't be read or is too large. */
function sizes({ folder, paths }: { readonly folder: string; readonly paths: readonly string[] }): (LineCounts | undefined)[] {
  return paths.map((path) => {
    const file = join(folder, path)
    try {
      const stats = lstatSync(file)
      // Of a link, Git keeps the one line that says where it leads.
      if (stats.isSymbolicLink()) return { isBinary: false, added: 1, removed: 0 }
      if (!stats.isFile() || stats.size > MAX_COUNTED) return undefined
      const bytes = readFileSync(file)
      if (textFormat(bytes.subarray(0, BEGINNING), { isWhole: false }) === undefined) return { isBinary: true, added: 0, removed: 0 }
      return { isBinary: false, added: countLines(bytes), removed: 0 }
    } catch {
      return undefined
    }
  })
}

function countLines(bytes: Buffer): number {
  let count = 0
  for (let at = bytes.indexOf(10); at !== -1; at = bytes.indexOf(10, at + 1)) count++
  return bytes.length > 0 && bytes.at(-1) !== 10 ? count + 1 : count
}

export const comparing = serveThread({ count, compare, lines, sizes })
