import { type KeyboardEvent, useId, useState } from 'react'

import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './NumberRow.module.css'

export interface NumberRowProps {
  label: string
  note?: string
  /** After the field, such as "minutes". */
  unit?: string
  value: number
  min: number
  max: number
  /** Parts of a whole count, too. */
  fractions?: boolean
  disabled?: boolean
  /** True when it was stored. */
  save: (value: number) => Promise<boolean>
}

/** A number in a row of settings. Leaving it saves, Escape doesn't; what is not a number in its range stays as typed, with the range. */
export function NumberRow({ label, note, unit, value, min, max, fractions = false, disabled = false, save }: NumberRowProps) {
  const t = useT()
  const errorId = useId()
  const [typed, setTyped] = useState<string>()
  const [failed, setFailed] = useState(false)
  const text = typed?.trim() ?? ''
  const number = (fractions ? /^\d+(?:\.\d+)?$/ : /^\d+$/).test(text) ? Number(text) : Number.NaN
  const isInvalid = typed !== undefined && !(number >= min && number <= max)

  const commit = async (): Promise<void> => {
    if (typed === undefined || isInvalid) return
    if (number !== value) setFailed(!(await save(number)))
    // What was typed meanwhile is not taken away.
    setTyped((now) => (now === typed ? undefined : now))
  }
  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') {
      event.preventDefault()
      void commit()
    } else if (event.key === 'Escape' && typed !== undefined && typed !== `${value}`) {
      event.preventDefault()
      event.stopPropagation()
      setTyped(undefined)
    }
  }
  const problem = isInvalid ? t(fractions ? 'common.amountRange' : 'common.numberRange', { min, max }) : failed ? t('settings.notSaved') : undefined
  return (
    <SettingsRow label={label} note={problem ? <span id={errorId} role="alert" className={styles['problem']}>{problem}</span> : note}>
      <TextField
        label={unit ? `${label}, ${unit}` : label}
        hideLabel
        inputMode={fractions ? 'decimal' : 'numeric'}
        autoComplete="off"
        value={typed ?? `${value}`}
        disabled={disabled}
        aria-invalid={isInvalid || undefined}
        aria-describedby={problem && errorId}
        className={styles['number']}
        onChange={({ target }) => {
          setTyped(target.value)
          setFailed(false)
        }}
        onBlur={() => void commit()}
        onKeyDown={pressKey}
      />
      {unit && <span aria-hidden className={styles['unit']}>{unit}</span>}
    </SettingsRow>
  )
}
