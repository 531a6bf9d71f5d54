/*
 * A small label whose tone reaches the styles as a data attribute, neutral unless given.
 */
import type { HTMLAttributes } from 'react'

import styles from './Chip.module.css'
import { classes } from './classes.ts'
import { nameWhenCut } from './nameWhenCut.ts'
import type { AvatarColor, StatusTone } from './tones.ts'

export interface ChipProps extends HTMLAttributes<HTMLSpanElement> {
  tone?: 'neutral' | StatusTone | AvatarColor
}

export function Chip({ tone = 'neutral', className, ...rest }: ChipProps) {
  // A title from the caller makes the handler needless. It stands after the spread, so a caller's
  // own onPointerEnter has no effect.
  return <span {...rest} data-tone={tone} className={classes(styles['chip'], className)} onPointerEnter={rest.title ? undefined : nameWhenCut} />
}
