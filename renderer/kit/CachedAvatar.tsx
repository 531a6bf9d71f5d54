/*
 * Draws avatars from looks that were stored earlier, before the Bots themselves are at hand. A
 * single look is checked by the same lookup as a Bot's record, and a group is filled up to its
 * stored count.
 */
import { Avatar, botAvatarLook } from './Avatar.tsx'
import styles from './CachedAvatar.module.css'
import { GroupAvatar } from './GroupAvatar.tsx'

/** As the start-up display stored it: names that a later version may not know. */
export interface StoredSnapshotLook {
  shape: string
  color: string
  eyes: string
  image?: boolean | undefined
}

export function CachedAvatar({ look, size = 96, label }: { look?: StoredSnapshotLook | undefined; size?: number; label: string }) {
  // The look tells only whether there is a picture, not where it is, so showing it is left to the
  // style class.
  if (look?.image) return <span role="img" aria-label={label} className={styles['picture']} style={{ width: size, height: size }} />
  // Without a look nothing is spread below, and the avatar's own defaults apply.
  const known = look && botAvatarLook({ avatarShape: look.shape, avatarColor: look.color, avatarEyes: look.eyes })
  return <Avatar {...known} size={size} label={label} />
}

export interface CachedGroupAvatarProps {
  members?: readonly StoredSnapshotLook[] | undefined
  memberCount?: number | undefined
  size?: number
}

export function CachedGroupAvatar({ members = [], memberCount = 0, size = 44 }: CachedGroupAvatarProps) {
  // Fewer looks than members may be stored. With 2 looks and a count of 6 there are 6 avatars, the
  // last 4 with the first look, and the group shows three of them and "+3".
  const count = Math.max(members.length, memberCount)
  return (
    <GroupAvatar size={size}>
      {Array.from({ length: count }, (_, index) => <CachedAvatar key={index} look={members[index] ?? members[0]} label="" />)}
    </GroupAvatar>
  )
}
