import { type HTMLAttributes, useLayoutEffect, useRef } from 'react'

import { Button, type ButtonProps } from '../Button.tsx'
import { classes } from '../classes.ts'
import { Icon } from '../Icon.tsx'
import styles from './SettingsPage.module.css'

/** Holds one page of settings: its sections one below the other. */
export function SettingsPage({ className, ...rest }: HTMLAttributes<HTMLDivElement>) {
  const page = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    page.current?.closest('[data-settings-scroll]')?.scrollTo({ top: 0 })
    // What led here may have gone with its page; whoever uses the keyboard then goes on at the top of this one.
    if (document.activeElement === document.body) page.current?.focus({ preventScroll: true })
  }, [])
  return <div {...rest} ref={page} tabIndex={-1} className={classes(styles['page'], className)} />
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
