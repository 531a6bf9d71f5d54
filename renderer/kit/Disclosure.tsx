import type { ReactNode } from 'react'

import { classes } from './classes.ts'
import styles from './Disclosure.module.css'
import { Icon } from './Icon.tsx'

export interface DisclosureProps {
  title: ReactNode
  /** Shows it from the start. */
  open?: boolean | undefined
  className?: string | undefined
  children: ReactNode
}

/** Shows more on request, in the flow of a text. */
export function Disclosure({ title, open, className, children }: DisclosureProps) {
  return (
    <details open={open} className={classes(styles['disclosure'], className)}>
      <summary>
        <Icon name="chevronRight" size={14} />
        {title}
      </summary>
      {children}
    </details>
  )
}
