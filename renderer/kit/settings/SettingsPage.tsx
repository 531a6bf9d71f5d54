import type { HTMLAttributes } from 'react'

import { Button, type ButtonProps } from '../Button.tsx'
import { classes } from '../classes.ts'
import { Icon } from '../Icon.tsx'
import styles from './SettingsPage.module.css'

/** Holds one page of settings: its sections one below the other. */
export function SettingsPage({ className, ...rest }: HTMLAttributes<HTMLDivElement>) {
  return <div {...rest} className={classes(styles['page'], className)} />
}

/** At the head of a page that another settings page led to. */
export function SettingsBack({ label, className, ...rest }: Omit<ButtonProps, 'variant' | 'children'> & { label: string }) {
  return (
    <Button {...rest} variant="ghost" className={classes(styles['back'], className)}>
      <Icon name="back" size={16} />
      {label}
    </Button>
  )
}
