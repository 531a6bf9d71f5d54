import type { ReactNode } from 'react'

import { classes } from './classes.ts'
import styles from './Disclosure.module.css'
import { Icon } from './Icon.tsx'

/** Shows more on request, in the flow of a text. */
export function Disclosure({ title, className, children }: { title: ReactNode; className?: string | undefined; children: ReactNode }) {
  return (
    <details className={classes(styles['disclosure'], className)}>
      <summary>
        <Icon name="chevronRight" size={14} />
        {title}
      </summary>
      {children}
    </details>
  )
}
