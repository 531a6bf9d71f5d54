import type { CSSProperties } from 'react'

import type { AvatarColor } from './tones.ts'

type Variables = CSSProperties & Record<`--${string}`, string>

/** Makes one colour the accent of a region. */
export function accentTone(tone: AvatarColor): Variables {
  return {
    '--accent-fill': `var(--avatar-${tone})`,
    '--accent-knob': 'var(--on-tone)',
    '--accent-ink': `var(--ink-${tone})`,
  }
}

/** Makes one colour the accent of a whole page, and washes the page's top in it. */
export function pageTone(tone: AvatarColor): Variables {
  return {
    ...accentTone(tone),
    '--page-c': `var(--avatar-${tone})`,
    background: 'linear-gradient(color-mix(in srgb, var(--page-c) 13%, transparent), transparent 240px) no-repeat',
  }
}
