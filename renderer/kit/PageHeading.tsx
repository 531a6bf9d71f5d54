import type { HTMLAttributes, Ref } from 'react'

import { classes } from './classes.ts'
import type { IconName } from './Icon.tsx'
import { IconTile, type TileTone } from './IconTile.tsx'
import styles from './PageHeading.module.css'

export interface PageHeadingProps extends HTMLAttributes<HTMLHeadingElement> {
  icon: IconName
  tone: TileTone
  /** For a page that moves the focus to its heading as it opens. */
  ref?: Ref<HTMLHeadingElement>
}

export function PageHeading({ icon, tone, className, children, ...rest }: PageHeadingProps) {
  return (
    <h1 {...rest} className={classes(styles['heading'], className)}>
      <IconTile icon={icon} tone={tone} size="lg" />
      {children}
    </h1>
  )
}
