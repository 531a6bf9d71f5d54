import type { CSSProperties } from 'react'

import { type AvatarColor, botColor } from '../kit/tones.ts'

const names = ['--userBubble', '--onUser', '--chat-c', '--chat-ink'] as const

/** The colours that a conversation takes from its Bot; those with a group are all of one. */
export function userBubbleStyle(color?: string, kind: 'dm' | 'group' = 'dm'): CSSProperties & Record<(typeof names)[number], string> {
  const tone: AvatarColor = kind === 'group' ? 'teal' : botColor(color)
  return {
    '--userBubble': `var(--userBubble-${tone})`,
    '--onUser': `var(--onUser-${tone})`,
    '--chat-c': `var(--avatar-${tone})`,
    '--chat-ink': `var(--ink-${tone})`,
  }
}
