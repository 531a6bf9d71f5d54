/*
 * Draws a button with the switch role that keeps no state: a click asks the caller for the
 * opposite of `checked`.
 */
import type { ButtonHTMLAttributes } from 'react'

import { classes } from './classes.ts'
import styles from './Switch.module.css'

export interface SwitchProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  label: string
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

export function Switch({ label, checked, onCheckedChange, onClick, className, ...rest }: SwitchProps) {
  return (
    <button
      {...rest}
      type="button"
      role="switch"
      aria-label={label}
      aria-checked={checked}
      className={classes(styles['switch'], className)}
      onClick={(event) => {
        // The caller's handler runs first, so it can hold back the change with `preventDefault`.
        onClick?.(event)
        if (!event.defaultPrevented) onCheckedChange(!checked)
      }}
    >
      <span aria-hidden className={styles['knob']} />
    </button>
  )
}
