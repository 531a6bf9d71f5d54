/*
 * A button that shows only an icon, so its label is required as the accessible name, and is the
 * tooltip too unless another title is given. Its type is set after the spread, so within a form it
 * can't submit.
 */
import type { ButtonHTMLAttributes } from 'react'

import { classes } from './classes.ts'
import styles from './CloseButton.module.css'
import { Icon } from './Icon.tsx'

export interface CloseButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  label: string
}

export function CloseButton({ label, title = label, className, ...rest }: CloseButtonProps) {
  return (
    <button
      {...rest}
      type="button"
      aria-label={label}
      title={title}
      data-close-button="true"
      className={classes(styles['close'], className)}
    >
      <Icon name="close" size={16} />
    </button>
  )
}
