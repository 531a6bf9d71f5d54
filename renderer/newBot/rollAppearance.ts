/*
 * Rolls a random avatar look out of all pairs of shape and color, which are built once when the
 * module loads.
 */
import type { Bot } from '#contract/bots/bot.ts'

import { type AvatarShape, avatarShapes } from '../kit/avatarPaths.ts'
import { type AvatarColor, avatarColors } from '../kit/tones.ts'

export interface Appearance {
  shape: AvatarShape
  color: AvatarColor
}

const appearances = avatarShapes.flatMap((shape) => avatarColors.map((color): Appearance => ({ shape, color })))

/** Another look than the current one, and if possible one that no other Bot has. */
export function rollAppearance(bots: readonly Pick<Bot, 'avatarShape' | 'avatarColor'>[], current?: Appearance): Appearance {
  const used = new Set(bots.map(({ avatarShape, avatarColor }) => `${avatarShape} ${avatarColor}`))
  // Without a current look the first comparison is true for each pair, so nothing is left out and
  // current.color isn't read.
  const others = appearances.filter(({ shape, color }) => shape !== current?.shape || color !== current.color)
  const free = others.filter(({ shape, color }) => !used.has(`${shape} ${color}`))
  // Once all others are used, a look is shared rather than the current one repeated.
  const choice = free.length > 0 ? free : others
  return choice[Math.floor(Math.random() * choice.length)] ?? { shape: 'blob', color: 'violet' }
}
