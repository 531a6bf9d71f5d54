import { readFileSync } from 'node:fs'

import { serveThread } from '../base/thread.ts'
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

const count = (files: readonly VersionFiles[]): LineCounts[] => files.map(({ before, after }) => {
  const [older, newer] = [linesOf(before), linesOf(after)]
  if (!older || !newer) return { isBinary: true, added: 0, removed: 0 }
  const changes = diffLines(older, newer)
  return {
    isBinary: false,
    added: changes.reduce((sum, { newStart, newEnd }) => sum + newEnd - newStart, 0),
    removed: changes.reduce((sum, { start, end }) => sum + end - start, 0),
  }
})

function linesOf(file: string | undefined): string[] | undefined {
  const text = file === undefined ? '' : decodeText(readFileSync(file))?.text
  return text?.match(/[^\n]*\n|[^\n]+$/g) ?? (text === undefined ? undefined : [])
}

export const comparing = serveThread({ count })
