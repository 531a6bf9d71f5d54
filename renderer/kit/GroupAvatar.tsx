/*
 * Arranges the avatars of a group in at most four places and sets their size by cloning them, so a
 * size given to a child is overridden. The whole is hidden from screen readers, and the name has
 * to stand beside it.
 */
import { Children, cloneElement, isValidElement, type ReactElement, type ReactNode } from 'react'

import styles from './GroupAvatar.module.css'

export interface GroupAvatarProps {
  size?: number
  /** The members' avatars, in order; each is drawn in the size that the group leaves for it. */
  children?: ReactNode
}

export function GroupAvatar({ size = 44, children }: GroupAvatarProps) {
  // Gives each child a key and drops texts and empty children, which can't be cloned with a size.
  const members = Children.toArray(children).filter((child): child is ReactElement<{ size?: number }> => isValidElement(child))
  // Four members all fit; from five on the last place is the count. Six members make three faces
  // and "+3".
  const rest = members.length > 4 ? members.length - 3 : 0
  const places = Math.min(members.length, 4)
  // Two members side by side are wider than the group, so they overlap: at 44 each is 26.
  const memberSize = places === 1 ? size : Math.round(size * 0.59)
  return (
    <span aria-hidden data-members={places} className={styles['group']} style={{ width: size, height: size }}>
      {(rest > 0 ? members.slice(0, 3) : members).map((member) => (
        <span key={member.key} className={styles['member']}>{cloneElement(member, { size: memberSize })}</span>
      ))}
      {rest > 0 && (
        <span
          className={`${styles['member']} ${styles['rest']}`}
          style={{ width: memberSize, height: memberSize, fontSize: Math.max(9, Math.round(size * 0.22)) }}
        >
          +{rest}
        </span>
      )}
    </span>
  )
}
