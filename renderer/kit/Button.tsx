import type { ButtonHTMLAttributes, MouseEvent, Ref } from 'react'

import styles from './Button.module.css'
import { classes } from './classes.ts'

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'pill' | 'circle'
  /** For what can't be taken back, such as deleting. */
  danger?: boolean
  /** Shows progress, and takes no further press meanwhile. */
  loading?: boolean
  ref?: Ref<HTMLButtonElement>
}

export function Button({
  variant = 'primary',
  danger = false,
  loading = false,
  type = 'button',
  className,
  children,
  onClick,
  ...rest
}: ButtonProps) {
  return (
    <button
      {...rest}
      type={type}
      // A disabled button would lose the keyboard's focus to the page.
      aria-disabled={loading || rest['aria-disabled']}
      aria-busy={loading || undefined}
      data-danger={danger || undefined}
      className={classes(styles['button'], styles[variant], className)}
      onClick={loading ? ignore : onClick}
    >
      {loading && <span aria-hidden className={styles['spinner']} />}
      {children}
    </button>
  )
}

/** Also keeps a form from being sent again. */
function ignore(event: MouseEvent): void {
  event.preventDefault()
  event.stopPropagation()
}

export function IconButton({ label, variant = 'secondary', className, children, ...rest }: ButtonProps & { label: string }) {
  return (
    <Button {...rest} variant={variant} aria-label={label} className={classes(styles['square'], className)}>
      <span aria-hidden className={styles['icon']}>{children}</span>
    </Button>
  )
}
