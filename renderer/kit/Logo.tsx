/*
 * Draws the logo as one outline with two strokes for eyes, in variants for the page, the app icons
 * and the tray. Colours come from style variables named after the tone. In the tray variant the
 * eyes are holes, so what lies behind shows through; in the others they are painted on top.
 */
import { useId } from 'react'

import { classes } from './classes.ts'
import styles from './Logo.module.css'

export interface LogoProps {
  variant?: keyof typeof outlines
  /** The tray's icon is of one colour, "ink" or "paper". */
  tone?: 'violet' | 'ink' | 'paper' | 'night'
  size?: number
  /** Empty beside the name itself. */
  label?: string
  className?: string
}

/**
 * Reaches from 6 to 94. Its stroke of 6 adds 3 on each side, so it ends at 3 and 97, inside the
 * view box of 100.
 */
const blob = 'M50 6 C80 6 94 20 94 50 C94 80 80 94 50 94 C20 94 6 80 6 50 C6 20 20 6 50 6 Z'
/**
 * The circle ends at 49.9 and not at 50, because an arc that ends where it starts isn't drawn.
 */
const outlines = {
  mark: 'M22 0 H78 Q100 0 100 22 V78 Q100 100 78 100 H22 Q0 100 0 78 V22 Q0 0 22 0 Z',
  'app-mac': 'M0 0 H100 V100 H0 Z',
  'app-linux': 'M50 3 A47 47 0 1 1 49.9 3 Z',
  'app-win': blob,
  tray: blob,
} as const
const EYES = 'M38 41 L40 57 M62 41 L60 57'

export function Logo({ variant = 'mark', tone, size = 96, label = 'Vesk Bot', className }: LogoProps) {
  // Each logo needs a mask id of its own, or several on one page would refer to the same mask.
  const maskId = useId()
  const isTray = variant === 'tray'
  // The tray knows two tones, so anything but "paper", even no tone, becomes "ink".
  const token = isTray ? `tray-${tone === 'paper' ? 'paper' : 'ink'}` : `logo-${tone ?? 'violet'}`
  const color = `var(--${token})`
  // Small eyes need more weight to be seen.
  const eyes = { d: EYES, fill: 'none', strokeWidth: size <= 22 ? 10.5 : 9.5, strokeLinecap: 'round' } as const
  return (
    <svg
      viewBox="0 0 100 100"
      width={size}
      height={size}
      {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}
      data-variant={variant}
      className={classes(styles['logo'], className)}
    >
      {label && <title>{label}</title>}
      {isTray && (
        <mask id={maskId}>
          <path d="M0 0 H100 V100 H0 Z" fill="var(--logo-mask-solid)" />
          <path {...eyes} stroke="var(--logo-mask-cutout)" />
        </mask>
      )}
      <path
        d={outlines[variant]}
        fill={color}
        stroke={color}
        strokeWidth={outlines[variant] === blob ? 6 : 0}
        strokeLinejoin="round"
        mask={isTray ? `url(#${maskId})` : undefined}
      />
      {!isTray && <path {...eyes} stroke={`var(--${token}-ink)`} />}
    </svg>
  )
}
