/*
 * Cuts hunks and the gaps around them into the blocks of a virtual list, in the file's order. The
 * returned function keeps caches between calls, so blocks whose source is unchanged come back as
 * the same objects and needn't be drawn anew.
 */
import type { DiffHunk } from '#contract/changes/diff.ts'

import { gapRange } from './gaps.ts'
import { type DiffLine, parseHunk } from './parseHunk.ts'
import type { GapState } from './useGaps.ts'

/** A part of a diff that is drawn when it comes in sight. It stays the same object while it shows the same. */
export type DiffBlock =
  | { readonly kind: 'lines'; readonly key: string; readonly lines: readonly DiffLine[]; readonly begins?: DiffHunk | undefined }
  | { readonly kind: 'gap'; readonly key: string; readonly index: number; readonly hidden: number; readonly state: GapState['state']; readonly isLast: boolean }

const CHUNK = 20

export function createBlocks(): (hunks: readonly DiffHunk[], gaps: ReadonlyMap<number, GapState>, total: number | undefined) => DiffBlock[] {
  // Keyed by the hunk or the array of lines itself, so neither may be changed in place: the old
  // blocks would come back.
  const cuts = new WeakMap<object, DiffBlock[]>()
  const shownGaps = new Map<string, Extract<DiffBlock, { kind: 'gap' }>>()
  const cut = (owner: object, key: string, lines: () => readonly DiffLine[], hunk?: DiffHunk): DiffBlock[] => {
    const known = cuts.get(owner)
    if (known) return known
    const all = lines()
    // 45 lines become blocks of 20, 20 and 5, and only the first carries the hunk.
    const blocks = Array.from({ length: Math.ceil(all.length / CHUNK) }, (_, place): DiffBlock => (
      { kind: 'lines', key: `${key}.${place}`, lines: all.slice(place * CHUNK, (place + 1) * CHUNK), begins: place === 0 ? hunk : undefined }
    ))
    cuts.set(owner, blocks)
    return blocks
  }

  return (hunks, gaps, total) => {
    const gapAt = (index: number): DiffBlock[] => {
      const range = gapRange(hunks, index, total)
      if (!range) return []
      const { lines, state } = gaps.get(index) ?? { lines: [], state: undefined }
      // A gap from 10 to 21 hides 12 lines; once all 12 are read this is 0 and its row goes.
      const hidden = range.to - range.from + 1 - lines.length
      const isLast = index === hunks.length
      const key = `gap${index}`
      const known = shownGaps.get(key)
      const row = known?.hidden === hidden && known.state === state && known.isLast === isLast ? known : { kind: 'gap' as const, key, index, hidden, state, isLast }
      shownGaps.set(key, row)
      const shown = cut(lines, `${key}.${lines[0]?.new}`, () => lines)
      if (hidden <= 0) return shown
      // The row stands where lines are still hidden: above those read before a hunk, below those
      // read after the last.
      return isLast ? [...shown, row] : [row, ...shown]
    }
    return [...hunks.flatMap((hunk, index) => [...gapAt(index), ...cut(hunk, `hunk${index}`, () => parseHunk(hunk), hunk)]), ...gapAt(hunks.length)]
  }
}
