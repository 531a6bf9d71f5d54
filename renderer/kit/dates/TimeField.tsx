/*
 * A two-digit number field that holds typed digits as a draft and reports a value once they can
 * only mean one number. Enter and leaving the field also commit the draft, while the arrow keys
 * drop it and step the value.
 */
import { type ChangeEvent, type KeyboardEvent, type Ref, useRef, useState } from 'react'

import { twoDigits } from './day.ts'
import styles from './TimeColumn.module.css'

export interface TimeFieldProps {
  label: string
  value: number | undefined
  max: number
  onChoose: (value: number) => void
  /** Two digits are in: the next field may have the focus. */
  onFull?: () => void
  onDone: () => void
  autoFocus?: boolean | undefined
  ref?: Ref<HTMLInputElement>
}

export function TimeField({ label, value, max, onChoose, onFull, onDone, autoFocus, ref }: TimeFieldProps) {
  const [shown, show] = useState<string>()
  /** Ahead of what is shown: a key may be followed by Enter within the same render. */
  const draft = useRef<string>(undefined)
  const setDraft = (text: string | undefined): void => {
    draft.current = text
    show(text)
  }
  const commit = (text = ''): void => {
    setDraft(undefined)
    // An empty or too large draft is dropped, and the field shows the caller's value again.
    if (text !== '' && Number(text) <= max) onChoose(Number(text))
  }

  const type = ({ target, nativeEvent }: ChangeEvent<HTMLInputElement>): void => {
    // The first character typed after a commit starts afresh instead of joining the digits shown.
    // Deleting carries no data, so the input's text is used then.
    const typed = draft.current === undefined && nativeEvent instanceof InputEvent ? nativeEvent.data : null
    const text = (typed ?? target.value).replaceAll(/\D/g, '').slice(0, 2)
    // Complete when no second digit could fit. With max 23, a 3 commits at once (30 > 23), but a 2
    // waits; with max 59, a 5 waits and a 6 commits.
    if (text.length === 2 || Number(text) * 10 > max) {
      commit(text)
      onFull?.()
    } else {
      setDraft(text)
    }
  }
  const pressKey = (event: KeyboardEvent): void => {
    if (event.key === 'Enter') {
      event.preventDefault()
      commit(draft.current)
      onDone()
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      setDraft(undefined)
      const count = max + 1
      // Adding count keeps the sum from going negative: down from 0 with max 23 gives (0 - 1 + 24)
      // % 24 = 23.
      onChoose(((value ?? 0) + (event.key === 'ArrowUp' ? 1 : -1) + count) % count)
    }
  }

  return (
    <input
      ref={ref}
      type="text"
      inputMode="numeric"
      autoComplete="off"
      autoFocus={autoFocus}
      aria-label={label}
      className={styles['digits']}
      value={shown ?? (value === undefined ? '--' : twoDigits(value))}
      onChange={type}
      onFocus={(event) => event.target.select()}
      onClick={(event) => event.currentTarget.select()}
      onBlur={() => commit(draft.current)}
      onKeyDown={pressKey}
    />
  )
}
