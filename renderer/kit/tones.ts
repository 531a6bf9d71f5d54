import { BOT_AVATAR_COLORS } from '#contract/bots/avatarColors.ts'

export type AvatarColor = (typeof BOT_AVATAR_COLORS)[number]
export type StatusTone = 'ok' | 'warn' | 'danger'

export const avatarColors = BOT_AVATAR_COLORS

/** A Bot's colour from its stored look, which may name none that there is. */
export const botColor = (color: string | null | undefined): AvatarColor => avatarColors.find((known) => known === color) ?? 'violet'

/** The chip tone in which a member of a group is named; the colour comes from a stored look. */
export function memberTone(color: string | null | undefined): AvatarColor | 'neutral' {
  return avatarColors.find((known) => known === color) ?? 'neutral'
}
