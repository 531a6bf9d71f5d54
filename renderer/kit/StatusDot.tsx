/*
 * Draws a span that carries its state in `data-state`, which passed attributes can't replace,
 * whereas `aria-hidden` can be overridden.
 */
import type { HTMLAttributes } from 'react'

import { classes } from './classes.ts'
import styles from './StatusDot.module.css'

export interface StatusDotProps extends HTMLAttributes<HTMLSpanElement> {
  state: 'queued' | 'running' | 'waiting' | 'done' | 'failed' | 'stopped'
}

export function StatusDot({ state, className, ...rest }: StatusDotProps) {
  return <span aria-hidden {...rest} data-state={state} className={classes(styles['dot'], className)} />
}
