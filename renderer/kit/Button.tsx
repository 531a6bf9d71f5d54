import type { ButtonHTMLAttributes } from 'react'

import styles from './Button.module.css'
import { classes } from './classes.ts'

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'pill' | 'circle'
  loading?: boolean
}

export function Button({ variant = 'primary', loading = false, type = 'button', disabled, className, children, ...rest }: ButtonProps) {
  return (
    <button
      {...rest}
      type={type}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      className={classes(styles['button'], styles[variant], className)}
    >
      {loading && <span aria-hidden className={styles['spinner']} />}
      {children}
    </button>
  )
}

export function IconButton({ label, variant = 'secondary', children, ...rest }: ButtonProps & { label: string }) {
  return (
    <Button {...rest} variant={variant} aria-label={label}>
      <span aria-hidden className={styles['icon']}>{children}</span>
    </Button>
  )
}
