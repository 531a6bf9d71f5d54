/*
 * A coloured tile with an icon or a brand's mark in it. The mark wins when both are given, and
 * with neither the tile stays empty. It is always hidden from screen readers, so the meaning has
 * to be in the text beside it.
 */
import type { HTMLAttributes } from 'react'

import { type Brand, brandGlyphs } from './brandGlyphs.ts'
import { classes } from './classes.ts'
import { Icon, type IconName } from './Icon.tsx'
import styles from './IconTile.module.css'
import type { AvatarColor } from './tones.ts'

export type TileTone = AvatarColor | 'red' | 'neutral'

export interface IconTileProps extends HTMLAttributes<HTMLSpanElement> {
  icon?: IconName | undefined
  /** The mark of an outside party, in place of an icon. */
  brand?: Brand | undefined
  tone: TileTone
  size?: keyof typeof glyphSizes
}

/**
 * Sizes of the glyph in pixels; its keys are also the sizes that the props allow.
 */
const glyphSizes = { sm: 12, md: 14, lg: 18 } as const

export function IconTile({ icon, brand, tone, size = 'md', className, ...rest }: IconTileProps) {
  const glyph = glyphSizes[size]
  // A mark is drawn a little larger than an icon: 14 becomes 16, and 18 becomes 21.
  const brandSize = Math.round(glyph * 1.17)
  return (
    <span {...rest} aria-hidden data-tone={tone} data-size={size} className={classes(styles['tile'], className)}>
      {brand ? (
        <svg viewBox="0 0 24 24" width={brandSize} height={brandSize} fill="currentColor" fillRule="evenodd">
          <path d={brandGlyphs[brand]} />
        </svg>
      ) : (
        icon && <Icon name={icon} size={glyph} strokeWidth={2.2} />
      )}
    </span>
  )
}
