/*
 * Draws a scrolling pane of log rows with the search matches marked. Scrolling and resizing update
 * the view, from which the range of rows to draw follows; a spacer as high as all rows keeps the
 * scrollbar right. Resizing also reports how many columns fit, so that the parent can cut the rows
 * anew. When the active match moves to another place, the pane scrolls there.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'

import { useT } from '../../kit/texts.ts'
import { type LogRow, rowAt } from './logRows.ts'
import styles from './RunLogViewer.module.css'

export interface LogBodyProps {
  text: string
  rows: readonly LogRow[]
  /** Where what is searched for stands, and how long it is. */
  matches: readonly number[]
  length: number
  active: number
  /** How many characters fit beside each other. */
  onColumns: (columns: number) => void
}

/**
 * The spacer, the shift of the drawn rows and the scroll target all multiply by this, so each row
 * must really be this many pixels high.
 */
const HEIGHT = 20
const CELL = 7.25
const GUTTER = 64
/**
 * Extra rows drawn above and below the view, so that a short scroll does not uncover a gap.
 */
const AROUND = 12
/** No window shows more of one row. */
const MAX_SHOWN = 4000

/** Draws only the rows in view, so that a long log costs as much as a short one. */
export function LogBody({ text, rows, matches, length, active, onColumns }: LogBodyProps) {
  const t = useT()
  const pane = useRef<HTMLDivElement>(null)
  const [view, setView] = useState({ top: 0, height: 600 })
  const measure = useEffectEvent((element: HTMLElement) => {
    setView({ top: element.scrollTop, height: element.clientHeight })
    // A pane 813 pixels wide leaves 725 for text, which is 100 cells. A very narrow one still
    // reports 10.
    onColumns(Math.max(10, Math.floor((element.clientWidth - GUTTER - 24) / CELL)))
  })
  useEffect(() => {
    const element = pane.current
    if (!element) return
    const observer = new ResizeObserver(() => measure(element))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  const target = matches[active]
  // As an effect event it sees the latest rows and view without being a dependency, so resizing or
  // wrapping does not scroll back to the match. The match lands a third down: row 100 in a view of
  // 600 pixels scrolls to 1800.
  const showMatch = useEffectEvent((offset: number) => {
    pane.current?.scrollTo({ top: Math.max(0, rowAt(rows, offset) * HEIGHT - view.height / 3) })
  })
  useEffect(() => {
    if (target !== undefined) showMatch(target)
  }, [target])

  // Scrolled to 1000 in a view of 600 pixels, this gives 50 - 12 = 38, and the slice takes 30 + 24
  // = 54 rows from there.
  const first = Math.max(0, Math.floor(view.top / HEIGHT) - AROUND)
  const shown = rows.slice(first, first + Math.ceil(view.height / HEIGHT) + 2 * AROUND)
  return (
    <div
      ref={pane}
      tabIndex={0}
      role="region"
      aria-label={t('tool.output')}
      className={styles['body']}
      onScroll={({ currentTarget }) => setView({ top: currentTarget.scrollTop, height: currentTarget.clientHeight })}
    >
      <div style={{ height: rows.length * HEIGHT }}>
        <div style={{ transform: `translateY(${first * HEIGHT}px)` }}>
          {shown.map((row, index) => (
            <div key={first + index} className={styles['row']}>
              <span aria-hidden>{rows[first + index - 1]?.line === row.line ? '' : row.line}</span>
              <code>{marked(text, row, matches, length, target)}</code>
            </div>
          ))}
        </div>
      </div>
    </div>
  )
}

/** The text of a row with what was found in it. */
function marked(text: string, { start, end }: LogRow, matches: readonly number[], length: number, target: number | undefined): ReactNode[] {
  const last = Math.min(end, start + MAX_SHOWN)
  const parts: ReactNode[] = []
  let at = start
  for (const match of matches) {
    // The matches must be in ascending order, or this would end the search too early.
    if (match >= last) break
    if (match + length <= start) continue
    // A match across a cut is marked in both rows: with rows 0 to 4 and 4 to 8, one at 3 of length
    // 3 marks 3 to 4 and then 4 to 6.
    const from = Math.max(match, at)
    const to = Math.min(match + length, last)
    parts.push(text.slice(at, from), <mark key={match} data-active={match === target || undefined}>{text.slice(from, to)}</mark>)
    at = to
  }
  return [...parts, text.slice(at, last)]
}
