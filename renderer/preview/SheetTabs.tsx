/*
 * Draws one button per name in a row and moves between them by click or key. The caller holds the
 * selection: both ways end in `select`, and the new `selected` comes back as a prop.
 */
import { type KeyboardEvent, useRef } from 'react'

import { useT } from '../kit/texts.ts'
import styles from './SheetTabs.module.css'

interface SheetTabsProps {
  names: readonly string[]
  selected: number
  select: (index: number) => void
}

/** The sheets of a workbook, of which there may be far more than fit. */
export function SheetTabs({ names, selected, select }: SheetTabsProps) {
  const t = useT()
  const strip = useRef<HTMLDivElement>(null)
  const pressKey = (event: KeyboardEvent): void => {
    const last = names.length - 1
    // The arrows wrap around: with three names, ArrowRight at 2 gives 0 and ArrowLeft at 0 gives
    // 2.
    const targets: Partial<Record<string, number>> = {
      ArrowRight: selected === last ? 0 : selected + 1, ArrowLeft: selected === 0 ? last : selected - 1, Home: 0, End: last,
    }
    const index = targets[event.key]
    if (index === undefined) return
    event.preventDefault()
    select(index)
    // Unselected tabs have a tabIndex of -1 but can still be focused from code, so the focus
    // follows the choice.
    const tab = strip.current?.querySelectorAll('button')[index]
    tab?.focus({ preventScroll: true })
    tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }
  return (
    <div ref={strip} role="tablist" aria-label={t('preview.sheets')} className={styles['sheets']} onKeyDown={pressKey}>
      {names.map((name, index) => (
        <button key={index} type="button" role="tab" title={name} aria-selected={index === selected} tabIndex={index === selected ? 0 : -1} onClick={() => select(index)}>
          {name}
        </button>
      ))}
    </div>
  )
}
