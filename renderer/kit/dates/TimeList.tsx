/*
 * A scrolling column of number buttons that keeps the chosen entry in its middle. One entry is the
 * tab stop, and the arrow keys choose the neighbour and carry the focus along.
 */
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'

import { prefersReducedMotion } from '../motion.ts'
import { twoDigits } from './day.ts'
import styles from './TimeColumn.module.css'

export interface TimeListProps {
  label: string
  entries: readonly number[]
  value: number | undefined
  onChoose: (value: number) => void
  onDone: () => void
}

export function TimeList({ label, entries, value, onChoose, onDone }: TimeListProps) {
  const list = useRef<HTMLDivElement>(null)
  const wasPlaced = useRef(false)
  // Falls back to the first entry, so the list can be reached by Tab even when nothing in it is
  // chosen.
  const stop = value !== undefined && entries.includes(value) ? value : entries[0]
  const entryOf = (entry: number | undefined) => list.current?.querySelector<HTMLElement>(`[data-entry="${entry}"]`)

  useLayoutEffect(() => {
    const chosen = entryOf(value)
    if (!list.current || !chosen) return
    // Centres the entry: at offset 320 with height 32 in a list 160 high, the top becomes 320 - 80
    // + 16 = 256.
    const top = chosen.offsetTop - list.current.clientHeight / 2 + chosen.offsetHeight / 2
    // The first placement jumps, so the list does not scroll visibly on opening.
    list.current.scrollTo({ top, behavior: wasPlaced.current && !prefersReducedMotion() ? 'smooth' : 'instant' })
    wasPlaced.current = true
  }, [entries, value])

  const pressKey = (event: KeyboardEvent, entry: number): void => {
    if (event.key === 'Enter') {
      event.preventDefault()
      onChoose(entry)
      onDone()
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      const next = entries[entries.indexOf(entry) + (event.key === 'ArrowUp' ? -1 : 1)]
      // The list does not wrap: beyond either end there is no entry, and the choice stays.
      if (next === undefined) return
      onChoose(next)
      // The browser's own scrolling is held off because the effect scrolls once the new value
      // arrives.
      entryOf(next)?.focus({ preventScroll: true })
    }
  }

  return (
    <div ref={list} role="group" aria-label={label} className={styles['list']}>
      {entries.map((entry) => (
        <button
          key={entry}
          type="button"
          data-entry={entry}
          tabIndex={entry === stop ? 0 : -1}
          aria-pressed={entry === value}
          className={styles['entry']}
          onClick={() => onChoose(entry)}
          onKeyDown={(event) => pressKey(event, entry)}
        >
          {twoDigits(entry)}
        </button>
      ))}
    </div>
  )
}
