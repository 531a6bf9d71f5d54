import { type CSSProperties, useId } from 'react'

import styles from './SegmentedControl.module.css'

interface Option<Value extends string> {
  value: Value
  label: string
  title?: string
  disabled?: boolean
}

export interface SegmentedControlProps<Value extends string> {
  label: string
  options: readonly Option<Value>[]
  value: Value | undefined
  onValueChange: (value: Value) => void
  disabled?: boolean
  name?: string
}

export function SegmentedControl<Value extends string>({
  label,
  options,
  value,
  onValueChange,
  disabled,
  name,
}: SegmentedControlProps<Value>) {
  const ownName = useId()
  const index = options.findIndex((option) => option.value === value)
  const style: CSSProperties & Record<`--seg-${string}`, number> = { '--seg-count': options.length, '--seg-index': Math.max(index, 0) }
  return (
    <fieldset className={styles['control']} style={style} disabled={disabled} data-empty={index < 0 ? '' : undefined}>
      <legend className={styles['legend']}>{label}</legend>
      <div className={styles['track']}>
        {options.map((option) => (
          <label key={option.value} title={option.title} className={styles['option']}>
            <input
              type="radio"
              name={name ?? ownName}
              checked={option.value === value}
              disabled={option.disabled}
              onChange={() => onValueChange(option.value)}
            />
            <span>{option.label}</span>
          </label>
        ))}
      </div>
    </fieldset>
  )
}
