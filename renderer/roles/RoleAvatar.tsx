/*
 * Draws a role's avatar by turning its look into the fields of a Bot's, unlabelled because the
 * name beside it already says whose it is.
 */
import type { BuiltinRoleView } from '#contract/builtin/role.ts'

import { Avatar, botAvatarLook } from '../kit/Avatar.tsx'

/** Stands beside the role's name. */
export function RoleAvatar({ role, size }: { role: Pick<BuiltinRoleView, 'avatar'>; size: number }) {
  const { shape, color, eyes } = role.avatar
  return <Avatar {...botAvatarLook({ avatarShape: shape, avatarColor: color, avatarEyes: eyes })} size={size} label="" />
}
