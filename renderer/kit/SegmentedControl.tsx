/*
 * A choice of one among a few, built on native radio inputs so that keyboard and screen readers
 * work as usual. The caller owns the value: a press only reports the option, and the control shows
 * it once the new value comes back in. The styles learn the number of options and the chosen place
 * through custom properties.
 */
import { type CSSProperties, type FieldsetHTMLAttributes, useId } from 'react'

import { classes } from './classes.ts'
import { nameWhenCut } from './nameWhenCut.ts'
import styles from './SegmentedControl.module.css'

interface Option<Value extends string> {
  value: Value
  label: string
  title?: string
  disabled?: boolean
}

export interface SegmentedControlProps<Value extends string> extends FieldsetHTMLAttributes<HTMLFieldSetElement> {
  label: string
  options: readonly Option<Value>[]
  /**
   * Undefined, or a value that no option has, means that nothing is chosen.
   */
  value: Value | undefined
  onValueChange: (value: Value) => void
}

export function SegmentedControl<Value extends string>({
  label,
  options,
  value,
  onValueChange,
  name,
  className,
  style,
  ...rest
}: SegmentedControlProps<Value>) {
  // A shared name makes the radios one group; a generated one keeps two controls on a page apart.
  const ownName = useId()
  const index = options.findIndex((option) => option.value === value)
  // With the second of three chosen, the count is 3 and the index 1. Without a choice the index is
  // 0 as for the first option, and only data-empty tells the two apart. A caller's style is spread
  // first, so it can't replace these values.
  const places: CSSProperties & Record<`--seg-${string}`, number> = { ...style, '--seg-count': options.length, '--seg-index': Math.max(index, 0) }
  return (
    <fieldset {...rest} className={classes(styles['control'], className)} style={places} data-empty={index < 0 ? '' : undefined}>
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
            <span className={styles['text']} onPointerEnter={option.title ? undefined : nameWhenCut}>{option.label}</span>
          </label>
        ))}
      </div>
    </fieldset>
  )
}
