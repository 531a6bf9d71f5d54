/*
 * Lets a person set a time in three ways: typing into two fields, choosing from two lists, or
 * pressing a quick hour. All of them end in set, which takes a full time, so a missing half is
 * filled in first. The column keeps no time of its own; fields and lists show what the caller
 * passes back.
 */
import { useId, useMemo, useRef } from 'react'

import { clockText } from './day.ts'
import styles from './TimeColumn.module.css'
import { TimeField } from './TimeField.tsx'
import { TimeList } from './TimeList.tsx'

export interface TimeColumnProps {
  hour: number | undefined
  minute: number | undefined
  set: (hour: number, minute: number) => void
  /** The person confirms with Enter. */
  done: () => void
  labels: { time: string; hour: string; minute: string }
  autoFocus?: boolean
}

const hours = Array.from({ length: 24 }, (_, hour) => hour)
const fiveMinutes = Array.from({ length: 12 }, (_, index) => index * 5)
const quickHours = [9, 12, 18]

export function TimeColumn({ hour, minute, set, done, labels, autoFocus }: TimeColumnProps) {
  const titleId = useId()
  const minuteField = useRef<HTMLInputElement>(null)
  // A minute off the five-minute steps is added in its place, so 37 stands between 35 and 40 and
  // the list can mark it. Otherwise the shared array is used, whose unchanged identity spares
  // TimeList's effect a run.
  const minutes = useMemo(
    () => (minute === undefined || minute % 5 === 0 ? fiveMinutes : [...fiveMinutes, minute].toSorted((a, b) => a - b)),
    [minute],
  )
  const setHour = (next: number): void => set(next, minute ?? 0)
  // A minute chosen before any hour falls in the ninth hour: 30 gives 09:30. An hour chosen first
  // gets minute 0.
  const setMinute = (next: number): void => set(hour ?? 9, next)

  return (
    <section aria-labelledby={titleId} className={styles['column']}>
      <h3 id={titleId} className={styles['title']}>{labels.time}</h3>
      <div className={styles['clock']}>
        <TimeField
          label={labels.hour}
          value={hour}
          max={23}
          autoFocus={autoFocus}
          onChoose={setHour}
          onFull={() => minuteField.current?.focus()}
          onDone={done}
        />
        <span aria-hidden>:</span>
        <TimeField ref={minuteField} label={labels.minute} value={minute} max={59} onChoose={setMinute} onDone={done} />
      </div>
      <div className={styles['lists']}>
        <TimeList label={labels.hour} entries={hours} value={hour} onChoose={setHour} onDone={done} />
        <TimeList label={labels.minute} entries={minutes} value={minute} onChoose={setMinute} onDone={done} />
      </div>
      <div className={styles['quick']}>
        {quickHours.map((quick) => (
          <button key={quick} type="button" aria-pressed={hour === quick && minute === 0} onClick={() => set(quick, 0)}>
            {clockText(quick, 0)}
          </button>
        ))}
      </div>
    </section>
  )
}
