/*
 * Draws one month as a keyboard-operated grid, with month buttons above and quick choices below.
 * The caller owns both the active day, which decides the month shown and the single tab stop, and
 * the selected day. Keys and clicks on days pass through goTo, which moves the active day and lets
 * the focus follow once the new grid is in the DOM. The month buttons call setActive directly, so
 * the focus stays on them.
 */
import { type KeyboardEvent, useId, useLayoutEffect, useRef } from 'react'

import { IconButton } from '../Button.tsx'
import { Icon } from '../Icon.tsx'
import styles from './Calendar.module.css'
import { calendarKeys } from './calendarKeys.ts'
import { addDays, addMonths, dayKey, monthGrid, nextMonday, sameDay, withinRange } from './day.ts'
import { fullDayLabel, monthTitle, weekdayHeads } from './dayTexts.ts'

export interface CalendarLabels {
  previousMonth: string
  nextMonth: string
  today: string
  tomorrow: string
  nextMonday: string
  clear: string
}

export interface CalendarProps {
  /** The day that the keyboard stands on; its month is the one shown. */
  active: Date
  /**
   * Moves the keyboard's day without choosing it. The day may lie outside min and max.
   */
  setActive: (day: Date) => void
  selected?: Date | undefined
  now: Date
  locale: string
  weekStartsOn: number
  min?: string | undefined
  max?: string | undefined
  labels: CalendarLabels
  clearable: boolean
  /**
   * Called only with days that withinRange accepts: the grid checks before calling, and the quick
   * buttons are disabled otherwise.
   */
  pick: (day: Date) => void
  clear: () => void
}

export function Calendar({
  active,
  setActive,
  selected,
  now,
  locale,
  weekStartsOn,
  min,
  max,
  labels,
  clearable,
  pick,
  clear,
}: CalendarProps) {
  const titleId = useId()
  const grid = useRef<HTMLTableElement>(null)
  /** The focus goes where the keyboard stands, also when another month takes the place of the day that had it. */
  const follows = useRef(true)
  // A string stands for the day here because a new Date object for the same day would count as a
  // change and run the effect again.
  const activeKey = dayKey(active)

  // A layout effect runs after the new month's buttons exist and before the browser paints, so the
  // focus is not seen to drop out. The flag starts as true, which brings the focus into the grid
  // when the calendar opens.
  useLayoutEffect(() => {
    if (follows.current) grid.current?.querySelector<HTMLElement>('[data-active]')?.focus({ preventScroll: true })
    follows.current = false
  }, [activeKey])

  const goTo = (day: Date): void => {
    // If the day stays the same, the effect does not run and would not reset the flag. A flag left
    // at true would make the next press of a month button pull the focus into the grid.
    follows.current = dayKey(day) !== activeKey
    setActive(day)
  }

  const pressKey = (event: KeyboardEvent): void => {
    const step = calendarKeys[event.key]
    // Keys without a step are left alone and go on to the elements around the grid.
    if (!step) return
    // Keeps the browser from also scrolling on the keys that move the day.
    event.preventDefault()
    goTo(step(active, weekStartsOn, event.shiftKey))
  }
  const quickDays = [
    { label: labels.today, day: now },
    { label: labels.tomorrow, day: addDays(now, 1) },
    { label: labels.nextMonday, day: nextMonday(now) },
  ]

  return (
    <div className={styles['calendar']}>
      <header className={styles['header']}>
        <h3 id={titleId} aria-live="polite">{monthTitle(active, locale)}</h3>
        <IconButton
          variant="ghost"
          label={labels.previousMonth}
          className={styles['month']}
          onClick={() => setActive(addMonths(active, -1))}
        >
          <Icon name="chevronRight" size={16} className={styles['previous']} />
        </IconButton>
        <IconButton variant="ghost" label={labels.nextMonth} className={styles['month']} onClick={() => setActive(addMonths(active, 1))}>
          <Icon name="chevronRight" size={16} />
        </IconButton>
      </header>
      <table ref={grid} role="grid" aria-labelledby={titleId} className={styles['grid']} onKeyDown={pressKey}>
        <thead>
          <tr>
            {weekdayHeads(locale, weekStartsOn).map(({ short, long, isWeekend }) => (
              <th key={long} scope="col" abbr={long} title={long} data-weekend={isWeekend || undefined}>{short}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {monthGrid(active, weekStartsOn).map((week) => (
            <tr key={dayKey(week[0] ?? active)}>
              {week.map((day) => {
                // The key is compared as text with that of now to mark past days, so dayKey must
                // sort in the order of the days.
                const key = dayKey(day)
                const isSelected = sameDay(day, selected)
                // Days out of range get aria-disabled rather than disabled, so the keyboard can
                // still stand on them and walk across them.
                const isWithin = withinRange(day, min, max)
                return (
                  <td key={key} role="gridcell" aria-selected={isSelected}>
                    <button
                      type="button"
                      tabIndex={key === activeKey ? 0 : -1}
                      aria-label={fullDayLabel(day, locale)}
                      aria-current={sameDay(day, now) ? 'date' : undefined}
                      aria-disabled={!isWithin || undefined}
                      data-active={key === activeKey ? '' : undefined}
                      data-outside={day.getMonth() === active.getMonth() ? undefined : ''}
                      data-past={key < dayKey(now) ? '' : undefined}
                      data-selected={isSelected ? '' : undefined}
                      onClick={() => {
                        // The active day moves even when the day cannot be picked, and a click on
                        // a day of a neighbouring month brings that month into view.
                        goTo(day)
                        if (isWithin) pick(day)
                      }}
                    >
                      {day.getDate()}
                    </button>
                  </td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
      <footer className={styles['quick']}>
        {quickDays.map(({ label, day }) => (
          <button key={label} type="button" disabled={!withinRange(day, min, max)} onClick={() => pick(day)}>{label}</button>
        ))}
        {clearable && <button type="button" onClick={clear}>{labels.clear}</button>}
      </footer>
    </div>
  )
}
