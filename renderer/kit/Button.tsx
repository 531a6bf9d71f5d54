import type { ButtonHTMLAttributes, Ref } from 'react'

import styles from './Button.module.css'
import { classes } from './classes.ts'

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'pill' | 'circle'
  /** Shows progress, and takes no further press meanwhile. */
  loading?: boolean
  ref?: Ref<HTMLButtonElement>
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

export function IconButton({ label, variant = 'secondary', className, children, ...rest }: ButtonProps & { label: string }) {
  return (
    <Button {...rest} variant={variant} aria-label={label} className={classes(styles['square'], className)}>
      <span aria-hidden className={styles['icon']}>{children}</span>
    </Button>
  )
}
