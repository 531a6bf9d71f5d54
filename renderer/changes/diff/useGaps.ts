import { useEffect, useRef, useState } from 'react'

import { type DiffHunk, MAX_READ_LINES } from '#contract/changes/diff.ts'

import { useRpc } from '../../base/rpc.ts'
import type { FileVersions } from '../source/version.ts'
import { gapRange } from './gaps.ts'
import type { DiffLine } from './parseHunk.ts'

export const NEAR_LINES = 20
const READ_MS = 30_000

export interface GapState {
  readonly lines: readonly DiffLine[]
  readonly state?: 'reading' | 'failed' | undefined
}

interface Gaps {
  readonly of: readonly DiffHunk[]
  readonly states: ReadonlyMap<number, GapState>
  readonly total?: number | undefined
}

/** The unchanged lines around a diff's hunks, as far as the person asked for them. They stay as long as the hunks do. */
export function useGaps(versions: FileVersions, hunks: readonly DiffHunk[]) {
  const { peer } = useRpc()
  const [kept, setKept] = useState<Gaps>({ of: hunks, states: new Map() })
  const gaps = kept.of === hunks ? kept : { of: hunks, states: new Map<number, GapState>() }
  const lifetime = useRef<AbortController>(undefined)

  useEffect(() => {
    const current = (lifetime.current = new AbortController())
    const { signal } = current
    // Without an answer the lines after the last hunk can't be asked for, and nothing else is missing.
    void peer?.call('changes.lines', { ...versions, from: 1, count: 0 }, { signal, timeoutMs: READ_MS }).then(
      ({ total }) => {
        if (!signal.aborted) setKept((last) => ({ ...(last.of === hunks ? last : { of: hunks, states: new Map() }), total: total ?? undefined }))
      },
      () => {},
    )
    return () => current.abort()
  }, [peer, versions, hunks])

  const expand = async (index: number, all: boolean): Promise<void> => {
    const range = gapRange(hunks, index, gaps.total)
    const { lines, state } = gaps.states.get(index) ?? { lines: [] }
    const signal = lifetime.current?.signal
    const count = Math.min(range ? range.to - range.from + 1 - lines.length : 0, all ? MAX_READ_LINES : NEAR_LINES)
    if (!peer || !range || !signal || state === 'reading' || count <= 0) return
    const set = (next: GapState): void => {
      if (!signal.aborted) setKept((last) => (last.of === hunks || last.states.size === 0 ? { ...last, of: hunks, states: new Map(last.states).set(index, next) } : last))
    }
    // Lines join the hunk that is nearest: the next one, and after the last hunk that one.
    const isLast = index === hunks.length
    const from = isLast ? range.from + lines.length : range.to - lines.length - count + 1
    set({ lines, state: 'reading' })
    try {
      const read = await peer.call('changes.lines', { ...versions, from, count }, { signal, timeoutMs: READ_MS })
      const more = read.lines.map((text, place): DiffLine => ({ kind: 'ctx', new: from + place, old: from + place + range.offset, text }))
      set({ lines: isLast ? [...lines, ...more] : [...more, ...lines] })
    } catch {
      set({ lines, state: 'failed' })
    }
  }
  return { states: gaps.states, total: gaps.total, expand }
}
