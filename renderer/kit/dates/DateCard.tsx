/*
 * Shows the open picker as a floating dialog with a calendar, a time column or both, by mode. The
 * value string is the only record of the choice: it is parsed on each render, and every change is
 * formatted back into a string for onChange. Only the active day is kept here, since moving
 * through the calendar chooses nothing.
 */
import { type CSSProperties, useState } from 'react'

import { FloatingCard } from '../floating/FloatingCard.tsx'
import { trapTab } from '../floating/trapTab.ts'
import { usePopupPosition } from '../floating/usePopupPosition.ts'
import { Calendar, type CalendarLabels } from './Calendar.tsx'
import styles from './DateCard.module.css'
import { type DateMode, formatValue, parseDay, parseValue, today, withinRange } from './day.ts'
import { TimeColumn } from './TimeColumn.tsx'

export interface DateCardProps {
  id: string
  mode: DateMode
  label: string
  value: string
  labels: CalendarLabels & { time: string; hour: string; minute: string }
  locale: string
  weekStartsOn: number
  min?: string | undefined
  max?: string | undefined
  clearable: boolean
  anchor: HTMLElement
  tone: CSSProperties | undefined
  onChange: (value: string) => void
  /** The person is done: the focus goes back to the trigger. */
  onDone: () => void
  /**
   * Closes without asking for the focus to return, unlike onDone.
   */
  onLeave: () => void
}

/** Lives as long as the picker is open, so that "today" is taken anew at each opening. */
export function DateCard({ id, mode, label, value, labels, min, max, clearable, anchor, tone, onChange, onDone, onLeave, ...rest }: DateCardProps) {
  const [card, setCard] = useState<HTMLDivElement | null>(null)
  const [now] = useState(today)
  const parts = parseValue(mode, value)
  // Read once at opening. Later changes of the value do not move the calendar, which is why pick
  // sets the active day itself when the card stays open.
  const [active, setActive] = useState(() => parts.day ?? startDay(now, min, max))
  usePopupPosition(anchor, card)

  const pick = (day: Date): void => {
    // The spread keeps the hour and minute already chosen, so picking another day changes the day
    // alone.
    onChange(formatValue(mode, { ...parts, day }, now))
    // A date is complete with one pick. With a time still to choose, the card stays open.
    if (mode === 'date') onDone()
    else setActive(day)
  }

  return (
    <FloatingCard
      id={id}
      role="dialog"
      aria-label={label}
      anchor={anchor}
      onCard={setCard}
      onLeave={onLeave}
      className={styles['card']}
      style={tone}
      onKeyDown={(event) => {
        if (event.key === 'Tab') trapTab(event, event.currentTarget)
        else if (event.key === 'Escape') {
          event.preventDefault()
          onDone()
        } else return
        // Tab and Escape end here, so that a dialog around the picker does not act on them too.
        // Other keys have returned above and bubble on.
        event.stopPropagation()
      }}
    >
      {mode !== 'time' && (
        <Calendar
          {...rest}
          active={active}
          setActive={setActive}
          selected={parts.day}
          now={now}
          min={min}
          max={max}
          labels={labels}
          clearable={clearable && mode === 'date'}
          pick={pick}
          clear={() => {
            onChange('')
            onDone()
          }}
        />
      )}
      {mode !== 'date' && (
        <TimeColumn
          hour={parts.hour}
          minute={parts.minute}
          labels={labels}
          autoFocus={mode === 'time'}
          set={(hour, minute) => onChange(formatValue(mode, { ...parts, hour, minute }, now))}
          done={onDone}
        />
      )}
    </FloatingCard>
  )
}

/** Today, or the bound that today misses. */
function startDay(now: Date, min: string | undefined, max: string | undefined): Date {
  if (withinRange(now, min, max)) return now
  // If today passes min, it must have missed max. With today at 2026-03-09, a min of 2026-04-01
  // opens on 1 April and a max of 2026-02-28 on 28 February. A bound that cannot be parsed falls
  // back to today.
  return parseDay((withinRange(now, min) ? max : min) ?? '') ?? now
}
